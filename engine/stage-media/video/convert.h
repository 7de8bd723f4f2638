// Raw frames to 8-bit sRGB RGBA.
#pragma once

#include <cstdint>
#include <span>
#include <string_view>

#include "stage-core/pixels.h"

namespace stage {

// How a video's brightness and colour differences were made of red, green and blue.
struct YuvMatrix {
    double red, blue;  // their weights in the brightness
};

// Planes of 8 bits: the brightness, then the two colour differences with half the width and height, rounded
// up.
struct Yuv420 {
    FrameSize size;
    YuvMatrix matrix;
    bool full_range;
    std::span<const uint8_t> bytes;
};
constexpr size_t yuv420_bytes(FrameSize size) {
    return size_t(size.width) * size.height / 2 * 3;
}
void yuv420_to_rgba(const Yuv420& frame, std::span<uint8_t> rgba);

// 16-bit RGBA of BT.2020 with the transfer "smpte2084", else "arib-std-b67": toned down to what sRGB can
// show.
void hdr_to_rgba(std::span<const uint8_t> rgba16, std::string_view transfer, std::span<uint8_t> rgba);

}  // namespace stage
