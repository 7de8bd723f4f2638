// Fills areas of one band of rows: exact coverage of its pixels, blended at once.
#pragma once

#include "stage-paint/raster/paint.h"

namespace stage::raster {

// Coverage is kept track of, and pixels are drawn, in groups of this many.
constexpr int group_pixels = 16;

// Memory for how the coverage changes from pixel to pixel within a band. All zero between two fills.
struct Cells {
    explicit Cells(int32_t width)
        : changes(size_t(width + 3 * group_pixels) * band_rows),
          touched((changes.size() / band_rows / group_pixels / 64 + 1) * band_rows) {}

    std::vector<int32_t> changes;       // twice the area of a pixel in units is full coverage
    std::vector<uint64_t> touched;      // a bit for each group that isn't all zero
    std::vector<int64_t> long_changes;  // for outlines that may turn more often than 32 bits can count
};
// Full coverage takes 18 bits with its sign.
constexpr int32_t most_lines_of_32_bits = (1 << 14) - 1;

constexpr uint16_t opaque = 65535;

// The canvas has the rows of one band, or fewer. What a paint draws is multiplied by `opacity`.
void fill_color(const Outline& outline, Cells& cells, const Canvas& canvas, Color color);
void fill_paint(const Outline& outline, Cells& cells, const Canvas& canvas, const Paint& paint,
                uint16_t opacity);
// Draws one canvas over the other, where they have pixels in common.
void draw_canvas(const Canvas& source, const Canvas& canvas, uint16_t opacity);

}  // namespace stage::raster
