/*
 * Blurs the alpha of a painted mask with a normal distribution, split into a pass along the rows
 * and a pass down the columns of the intermediate floats. Both passes run in parallel, and a range
 * writes only its own rows. The result covers the mask plus the reach of the blur, cut off at the
 * borders of the picture.
 */
#include "stage-engine/render/soft_mask.h"

#include <algorithm>
#include <cmath>
#include <cstring>

#include "base/parallel.h"

namespace stage {
namespace {

typedef float F4 __attribute__((vector_size(16)));
constexpr size_t lanes = 4;

F4 load(const float* from) {
    F4 v;
    std::memcpy(&v, from, sizeof v);
    return v;
}

// Weights of a normal distribution, up to 3 standard deviations on each side.
std::vector<float> weights_of(int radius) {
    // Radius 0 keeps the single weight 1, so that the pass just copies. Radius 1 gives seven
    // weights, for -3 to 3.
    std::vector<double> weights{1};
    if (radius > 0) weights.clear();
    for (int i = -3 * radius; radius > 0 && i <= 3 * radius; ++i)
        weights.push_back(std::exp(-0.5 * i * i / (double(radius) * radius)));
    double sum = 0;
    for (const double weight : weights) sum += weight;
    std::vector<float> normal;
    for (const double weight : weights) normal.push_back(float(weight / sum));
    return normal;
}

// Rounds to the nearest whole radius: a feather of 12 gives floor(4.94) = 4, so 25 weights and a
// reach of 12, while a feather of 1 gives 0 and no blur.
int radius_of(double feather) {
    return int(std::floor(0.37 * feather + 0.5));
}

// Adds up the weighted values that begin at `from` and are `step` apart.
void add_up(const float* from, size_t step, std::span<const float> weights, float* to, size_t count) {
    // Works on four values at once, so it may read and write up to three values past `count`.
    // Callers must round their rows up to whole lanes.
    for (size_t x = 0; x < count; x += lanes) {
        F4 sum{};
        for (size_t i = 0; i < weights.size(); ++i) sum += weights[i] * load(from + x + i * step);
        std::memcpy(to + x, &sum, sizeof sum);
    }
}

}  // namespace

DrawnLayer soften_mask(StageGpu& gpu, const DrawnLayer& mask, FrameSize size, double feather_x,
                       double feather_y, PixelRepresentation working) {
    const std::vector<float> across = weights_of(radius_of(feather_x)),
                             down = weights_of(radius_of(feather_y));
    const int64_t reach_x = int64_t(across.size() / 2), reach_y = int64_t(down.size() / 2);
    const int64_t width = mask.picture.width(), height = mask.picture.height();
    const PixelRect area = irect_intersection(
        irect_outset({mask.x, mask.y, uint32_t(width), uint32_t(height)}, reach_x, reach_y, reach_x, reach_y)
            .value_or(PixelRect{0, 0, size.width, size.height}),
        {0, 0, size.width, size.height});

    // The rows of the mask, softened horizontally, with empty rows above and below.
    const size_t row = (area.width + lanes - 1) / lanes * lanes;
    // The zeros around the mask count as transparent. They also let the vertical pass read its
    // full reach at the top and bottom without checks.
    std::vector<float> rows(row * (area.height + 2 * size_t(reach_y)) + lanes);
    const PixelBytes painted = mask.picture.pixels_here();
    parallel_ranges(size_t(height), 16, [&](size_t begin, size_t end) {
        std::vector<float> line(row + 2 * size_t(reach_x) + lanes);
        for (size_t y = begin; y < end; ++y) {
            for (int64_t x = 0; x < width; ++x)
                line[size_t(mask.x - area.x + x + reach_x)] =
                    float(painted.get()[(y * width + x) * 4 + 3]) / 255;
            add_up(line.data(), 1, across, &rows[(size_t(mask.y - area.y + reach_y) + y) * row], area.width);
        }
    });

    // Eight bytes per pixel: four channels of 16-bit floats.
    const std::shared_ptr<uint8_t> pixels = create_pixel_memory(gpu, size_t(area.width) * area.height * 8);
    parallel_ranges(area.height, 16, [&](size_t begin, size_t end) {
        std::vector<float> line(row);
        for (size_t y = begin; y < end; ++y) {
            add_up(&rows[y * row], row, down, line.data(), area.width);
            auto* to = reinterpret_cast<_Float16*>(pixels.get()) + y * area.width * 4;
            for (size_t x = 0; x < area.width; ++x)
                std::fill_n(to + x * 4, 4, _Float16(std::min(line[x], 1.f)));
        }
    });
    return {.picture = Picture(pixels, area.width, area.height, working), .x = area.x, .y = area.y};
}

}  // namespace stage
