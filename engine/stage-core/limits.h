// Limits that several libraries keep. Those of one library stand where they are kept.
#pragma once

#include <cstdint>

namespace stage {

// Groups, artboards and mattes inside each other, counted together: they are drawn by recursion.
constexpr uint32_t max_nesting = 64;
constexpr uint32_t max_part_depth = 32;

// Of documents, and of the pictures and films in them.
constexpr uint32_t max_frame_side = 16384;
constexpr uint64_t max_picture_pixels = 67'108'864;

// Of vector drawings, whose pixels are counted in 16 bits.
constexpr uint32_t max_drawing_side = 65535;

}  // namespace stage
