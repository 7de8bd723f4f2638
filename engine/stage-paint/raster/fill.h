// Fills areas of one band of rows: exact coverage of its pixels, blended at once.
#pragma once

#include "stage-paint/raster/lines.h"

namespace stage::raster {

constexpr int band_rows = 16;
// Coverage is kept track of, and pixels are drawn, in groups of this many.
constexpr int group_pixels = 16;

// How the coverage changes from pixel to pixel, for the rows of one band. All zero between two fills.
struct Cells {
    explicit Cells(int32_t width)
        : stride((width + 2 * group_pixels) / group_pixels * group_pixels),
          words((stride / group_pixels + 63) / 64),
          changes(size_t(stride) * band_rows + group_pixels),
          touched(size_t(words) * band_rows) {}

    int32_t stride, words;
    std::vector<int32_t> changes;   // twice the area of a pixel in units is full coverage
    std::vector<uint64_t> touched;  // a bit for each group that isn't all zero
};

// Pixels that are drawn into. `left` is a multiple of group_pixels.
struct Canvas {
    uint32_t* pixels = nullptr;  // of the upper left corner
    ptrdiff_t stride = 0;        // in pixels
    Box box;
};

// Premultiplied: 8 bits before the point, 8 behind it.
struct Color {
    uint16_t r = 0, g = 0, b = 0, a = 0;
    static constexpr uint16_t full = 255 << 8;
};

void fill_color(const Outline& outline, int32_t band, Cells& cells, const Canvas& canvas, Color color);

}  // namespace stage::raster
