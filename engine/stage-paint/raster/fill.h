// Fills areas of one band of rows: exact coverage of its pixels, blended at once.
#pragma once

#include "stage-paint/raster/paint.h"

namespace stage::raster {

// Coverage is kept track of, and pixels are drawn, in groups of this many.
constexpr int group_pixels = 16;

// Memory for how the coverage changes from pixel to pixel within a band, for outlines up to a width. A whole
// pixel counts twice its area in units. All zero between two fills.
struct Cells {
    explicit Cells(int32_t width) : memory(bytes(width, sizeof(int32_t))) {}

    std::vector<std::byte> memory;
    std::vector<std::byte> long_memory;  // for sums of 64 bits

    static size_t bytes(int32_t width, size_t cell) {
        const size_t groups = size_t(width) / group_pixels + 4;
        return band_rows * (groups * group_pixels * cell + groups / 8 + 128);
    }
};

// Whether 32 bits may not be enough to count how often it turns around a pixel. Full coverage takes 18 with
// its sign; even-odd needs only the last ones.
inline bool may_turn_often(const Outline& outline) {
    return !outline.even_odd && outline.line_count >= 1 << 14;
}

constexpr uint16_t opaque = 65535;

// The canvas has the rows of one band, or fewer. What a paint draws is multiplied by `opacity`.
void fill_color(const Outline& outline, Cells& cells, const Canvas& canvas, Color color);
void fill_paint(const Outline& outline, Cells& cells, const Canvas& canvas, const Paint& paint,
                uint16_t opacity);
// Draws one canvas over the other, where they have pixels in common.
void draw_canvas(const Canvas& source, const Canvas& canvas, uint16_t opacity);

}  // namespace stage::raster
