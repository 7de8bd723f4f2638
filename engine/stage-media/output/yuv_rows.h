// Converts RGBA to the planes that most encoders expect, row by row while the data is still in the
// processor's caches.
#pragma once

#include <cstdint>
#include <vector>

#include "stage-core/pixels.h"

namespace stage {

constexpr size_t yuv_bytes(FrameSize size) {
    return size_t(size.width) * size.height / 2 * 3;
}

// Converts opaque 8-bit sRGB to yuv420p (BT.709, limited range), with the same filter and rounding as
// ffmpeg's scaler.
class YuvRows {
  public:
    // Width and height must be even. `planes` must have room for yuv_bytes(size).
    YuvRows(FrameSize size, uint8_t* planes);
    void add(const uint8_t* rgba);  // adds the next row; after the last one the planes are complete

  private:
    void write_colors(int32_t row);

    const int32_t width_, height_;
    uint8_t* const planes_;
    int32_t next_ = 0;
    std::vector<int16_t> colors_;  // of the last few rows, at half width
};

}  // namespace stage
