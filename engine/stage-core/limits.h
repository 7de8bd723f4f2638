// Limits that apply in several libraries. Those of a single library are defined there.
#pragma once

#include <cstdint>

namespace stage {

// How deeply groups, artboards and mattes may nest in total, since they are drawn by recursion.
constexpr uint32_t max_nesting = 64;
constexpr uint32_t max_part_depth = 32;

// For documents, and for the pictures and films in them.
constexpr uint32_t max_frame_side = 16384;
constexpr uint64_t max_picture_pixels = 67'108'864;

// Every GPU can hold pictures with sides of this length.
constexpr uint32_t max_texture_side = 8192;

// For vector drawings, which count pixels in 16 bits.
constexpr uint32_t max_drawing_side = 65535;

}  // namespace stage
