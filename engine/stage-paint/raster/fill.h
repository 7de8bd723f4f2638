// Fills areas in a band of rows: computes the exact coverage of each pixel and blends it immediately.
#pragma once

#include "stage-paint/raster/paint.h"

namespace stage::raster {

// Pixels are drawn, and their coverage is tracked, in groups of this size.
constexpr int group_pixels = 16;

// Memory for how the coverage changes from pixel to pixel within a band, for outlines up to a certain width.
// A whole pixel counts as twice its area in units. All zero between fills.
struct Cells {
    explicit Cells(int32_t width) : memory(bytes(width, sizeof(int32_t))) {}

    std::vector<std::byte> memory;
    std::vector<std::byte> long_memory;  // for 64-bit sums

    static size_t bytes(int32_t width, size_t cell) {
        const size_t groups = size_t(width) / group_pixels + 4;
        return band_rows * (groups * group_pixels * cell + groups / 8 + 128);
    }
};

// Whether 32 bits may be too few to count how often the outline turns around a pixel. Full coverage takes 18
// bits including the sign; for even-odd, only the lowest ones matter.
inline bool may_turn_often(const Outline& outline) {
    return !outline.even_odd && outline.line_count >= 1 << 14;
}

constexpr uint16_t opaque = 65535;

// The canvas has at most the rows of one band. Whatever the paint draws is multiplied by `opacity`.
void fill_color(const Outline& outline, Cells& cells, const Canvas& canvas, Color color);
void fill_paint(const Outline& outline, Cells& cells, const Canvas& canvas, const Paint& paint,
                uint16_t opacity);
// Draws one canvas over the other where they overlap.
void draw_canvas(const Canvas& source, const Canvas& canvas, uint16_t opacity);

}  // namespace stage::raster
