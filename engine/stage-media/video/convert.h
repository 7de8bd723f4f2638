// Converts raw video frames to 8-bit sRGB RGBA.
#pragma once

#include <cstdint>
#include <span>
#include <string_view>

#include "stage-core/pixels.h"

namespace stage {

// Tells how a video's brightness and colour differences were computed from red, green and blue.
struct YuvMatrix {
    double red, blue;  // their weights in the brightness
};

// Three planes of 8 bits: the brightness, followed by the two colour differences at half the width and
// height, rounded up.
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

// Converts 16-bit RGBA in BT.2020 and reduces its brightness range to that of sRGB. The transfer is
// "smpte2084" or, for any other value, "arib-std-b67".
void hdr_to_rgba(std::span<const uint8_t> rgba16, std::string_view transfer, std::span<uint8_t> rgba);

}  // namespace stage
