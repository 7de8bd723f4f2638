/*
 * Checks pictures in linear light and samples them for particles. build_colour_grid runs the check
 * itself and takes one pixel for each cell, while build_flow_map converts all pixels and has no
 * way to report an error, so it relies on an earlier check.
 */
#include "stage-sim/picture.h"

#include <algorithm>

#include "stage-core/pixels.h"

namespace stage {
namespace {

constexpr float largest_half = 65504;  // pictures are composited in 16-bit floats
constexpr float smallest_normal = 0x1p-126f;

bool valid_pixel(Rgba p) {
    // Both range tests are worded so that NaN fails them. Colours may exceed alpha, but a pixel
    // with alpha 0 must be black.
    if (!(p.a >= 0 && p.a <= 1)) return false;
    float most = p.a > 0 ? largest_half : 0;
    auto within = [most](float value) { return value >= 0 && value <= most; };
    return within(p.r) && within(p.g) && within(p.b);
}

Rgba straight_srgb(Rgba p) {
    // The lower bound avoids dividing by zero, so a clear pixel becomes black with alpha 0. Red
    // 0.25 with alpha 0.5 is 0.5 before encoding; anything above 1 is cut.
    double alpha = std::max(p.a, smallest_normal);
    auto encoded = [alpha](float value) { return float(linear_to_srgb(std::min(value / alpha, 1.0))); };
    return {encoded(p.r), encoded(p.g), encoded(p.b), p.a};
}

// The pixel in the middle of a cell, if a side has `cells` of them.
uint32_t middle(uint64_t cell, uint64_t side, uint64_t cells) {
    // With 10 pixels and 3 cells, the cells begin at 0, 3 and 6, and their middles are 1, 4 and 8.
    uint64_t begin = cell * side / cells, end = (cell + 1) * side / cells;
    return uint32_t(begin + (end - begin) / 2);
}

}  // namespace

Result<void, SimError> check_linear_picture(const LinearPicture& picture) {
    const auto& [pixels, width, height] = picture;
    if (width > 0 && height > 0 && pixels.size() == uint64_t(width) * height &&
        std::ranges::all_of(pixels, valid_pixel)) {
        return {};
    }
    return sim_fail("선형 premul 그림 크기 또는 성분 오류");
}

Result<std::vector<Rgba>, SimError> build_colour_grid(const LinearPicture& picture, uint32_t columns,
                                                      uint32_t rows) {
    TRY(check_linear_picture(picture));
    auto side = [](uint32_t count) { return count >= 1 && count <= max_grid_side; };
    if (!side(columns) || !side(rows) || uint64_t(columns) * rows > max_particles) {
        return sim_fail("색 격자가 100만 칸을 넘었다");
    }
    // Keeps at least one pixel for each cell.
    if (columns > picture.width || rows > picture.height) return sim_fail("그림보다 크거나 잘못된 조각 격자");

    std::vector<Rgba> colors;
    colors.reserve(size_t(columns) * rows);
    for (uint32_t row = 0; row < rows; ++row) {
        size_t line = size_t(middle(row, picture.height, rows)) * picture.width;
        for (uint32_t column = 0; column < columns; ++column) {
            colors.push_back(straight_srgb(picture.pixels[line + middle(column, picture.width, columns)]));
        }
    }
    return colors;
}

FlowMap build_flow_map(const LinearPicture& picture, double strength) {
    std::vector<Point> cells(picture.pixels.size());
    std::ranges::transform(picture.pixels, cells.begin(), [strength](Rgba p) {
        // The same as alpha times (2 * straight colour - 1), so transparency weakens the push: red
        // 0.25 with alpha 0.5 gives 0.
        return Point{(2.0 * p.r - p.a) * strength, (2.0 * p.g - p.a) * strength};
    });
    return {std::make_shared<const std::vector<Point>>(std::move(cells)), picture.width, picture.height};
}

}  // namespace stage
