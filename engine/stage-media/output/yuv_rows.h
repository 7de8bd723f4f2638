// RGBA to the planes that most encoders take, one row after the other while it lies in the processor's
// caches.
#pragma once

#include <cstdint>
#include <vector>

#include "stage-core/pixels.h"

namespace stage {

constexpr size_t yuv_bytes(FrameSize size) {
    return size_t(size.width) * size.height / 2 * 3;
}

// Opaque 8-bit sRGB to yuv420p of BT.709 in limited range, with the filter and the rounding of ffmpeg's
// scaler.
class YuvRows {
  public:
    // Both sides are even. `planes` has room for yuv_bytes(size).
    YuvRows(FrameSize size, uint8_t* planes);
    void add(const uint8_t* rgba);  // the next row; the last one completes the planes

  private:
    void write_colors(int32_t row);

    const int32_t width_, height_;
    uint8_t* const planes_;
    int32_t next_ = 0;
    std::vector<int16_t> colors_;  // of the last rows, at half the width
};

}  // namespace stage
