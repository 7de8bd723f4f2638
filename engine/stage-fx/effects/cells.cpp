/*
 * Works out which pattern cell a texel lies in. For upright pictures, tables hold the cell of
 * every column and row; for transformed ones, a matrix leads from texels back to unrounded cell
 * coordinates. Both take their cell size from the same function, so the pattern keeps its
 * proportions.
 */
#include "stage-fx/effects/cells.h"

#include <algorithm>
#include <cmath>

namespace stage {
namespace {

uint32_t rounded(double value, uint32_t max) {
    return uint32_t(std::clamp(std::floor(value + 0.5), 0.0, double(max)));
}

Point cell_size(const EffectParams& params) {
    constexpr double smallest = 0.05;  // document pixels
    return {std::max(params.number("size_x"), smallest), std::max(params.number("size_y"), smallest)};
}

void append_cells(std::vector<float>& cells, int32_t first, uint32_t count, double scale, double size) {
    constexpr double furthest = 16777216;  // up to this number, floats hold every integer
    // Measures at the texel's centre and rounds down, so with scale 2 and size 1 texel -1 gives
    // -0.25 and falls into cell -1.
    for (uint32_t i = 0; i < count; ++i)
        cells.push_back(
            float(std::clamp(std::floor((double(first) + i + 0.5) / scale / size), -furthest, furthest)));
}

}  // namespace

uint32_t cell_seed(const EffectParams& params) {
    // Joins 8 high and 24 low bits: 255 and 16777215 give 0xffffffff.
    return rounded(params.number("seed_high"), 255) << 24 | rounded(params.number("seed"), 16777215);
}

std::vector<float> cell_tables(const EffectParams& params, const PixelRect& output, double scale) {
    const Point size = cell_size(params);
    std::vector<float> cells;
    cells.reserve(size_t(output.width) + output.height);
    append_cells(cells, output.x, output.width, scale, size.x);
    append_cells(cells, output.y, output.height, scale, size.y);
    return cells;
}

CellGrid cell_grid(const EffectParams& params, double scale) {
    if (!params.grid) return {};
    // Output texels are scaled document pixels, so row divides by the scale except in the offset.
    const Affine back = inverse(*params.grid);
    const Point size = cell_size(params);
    const auto row = [scale](double x, double y, double offset, double size, float set) {
        return Vec4{float(x / (scale * size)), float(y / (scale * size)), float(offset / size), set};
    };
    const Affine& m = *params.grid;
    return {row(back.a, back.c, back.e, size.x, 1),
            row(back.b, back.d, back.f, size.y, 0),
            {float(m.a), float(m.b), float(m.c), float(m.d)}};
}

}  // namespace stage
