/*
 * Draws particles as one merged metal surface. After the input is checked, the drops are summed
 * into a density per pixel, and each pixel is then shaded from its density and the differences
 * between its neighbours. The whole field must be complete before shading starts, because rows at
 * the edge of a band read rows of the next one. Both passes run in parallel over bands of rows,
 * and each band writes only its own rows.
 */
#include "stage-sim/motion/mercury.h"

#include <algorithm>

#include "base/parallel.h"
#include "stage-core/pixels.h"
#include "stage-sim/vec.h"

namespace stage {
namespace {

constexpr uint32_t max_side = 4096;

bool unit_color(Rgba c) {
    return std::ranges::all_of(std::initializer_list<float>{c.r, c.g, c.b, c.a},
                               [](float part) { return part >= 0 && part <= 1; });
}

Result<void, SimError> check(const MercuryLook& look, const ParticleFrame& frame, uint32_t width,
                             uint32_t height) {
    auto positive = [](double value) { return value > 0 && std::isfinite(value); };
    // The squared length of the light must be positive and finite, because the direction is later
    // divided by its length. NaN fails these comparisons too.
    if (!unit_color(look.color) || !positive(dot(look.light, look.light)) || !positive(look.gloss) ||
        !(look.gain >= 0 && std::isfinite(look.gain))) {
        return sim_fail("수은 조명·재질 오류");
    }
    if (width == 0 || height == 0 || std::max(width, height) > max_side || !positive(look.threshold) ||
        frame.view) {
        return sim_fail("수은은 4096 이하 2D와 양수 경계값이 필요하다");
    }
    for (const ParticleSample& sample : frame.samples) {
        // Depth must be exactly 0, so particles that were lifted have to go through
        // flatten_mercury first. A size of 0 is allowed and draws nothing.
        bool valid = std::isfinite(sample.position.x) && std::isfinite(sample.position.y) &&
                     sample.position.z == 0 && unit_color(sample.color) && sample.size >= 0 &&
                     std::isfinite(sample.size);
        if (!valid) return sim_fail("수은 입자 범위 오류");
    }
    return {};
}

// The pixels along one side that a drop reaches, as [first, last).
struct Span {
    uint32_t first, last;
    // Clamping comes before the conversion, since a negative or huge double doesn't fit uint32_t.
    // On a side of 100, center 10 and radius 3 give [7, 13), while center -5 and radius 2 give the
    // empty [0, 0).
    Span(double center, double radius, uint32_t side)
        : first(uint32_t(std::clamp(center - radius, 0.0, double(side)))),
          last(uint32_t(std::clamp(std::ceil(center + radius), 0.0, double(side)))) {}
};

// The density of the metal in each pixel. Each band of rows adds the drops in the same order, so the sums
// don't depend on the bands.
std::vector<double> build_field(const ParticleFrame& frame, uint32_t width, uint32_t height) {
    std::vector<double> field(size_t(width) * height);
    parallel_ranges(height, 16, [&](size_t top, size_t bottom) {
        for (const ParticleSample& drop : frame.samples) {
            const double x = drop.position.x, y = drop.position.y, r = drop.size;
            // The offsets below are divided by the radius.
            if (r == 0) continue;
            Span rows(y, r, height), columns(x, r, width);
            for (size_t row = std::max<size_t>(rows.first, top); row < std::min<size_t>(rows.last, bottom);
                 ++row) {
                double dy = (double(row) + 0.5 - y) / r;
                double* line = &field[row * width];
                for (uint32_t column = columns.first; column < columns.last; ++column) {
                    double dx = (column + 0.5 - x) / r;
                    // The density falls smoothly to 0 at the rim; the maximum cuts off the corners
                    // of the square around the drop. At half the radius it is (1 - 0.25)² =
                    // 0.5625, times alpha.
                    double inside = std::max(0.0, 1 - (dx * dx + dy * dy));
                    line[column] += drop.color.a * inside * inside;
                }
            }
        }
    });
    return field;
}

// Keeps a reference to the look, which must outlive it.
struct Metal {
    Rgba linear;
    Vec3 light;
    const MercuryLook& look;

    explicit Metal(const MercuryLook& look) : light(look.light * (1 / length(look.light))), look(look) {
        auto decoded = [](float part) { return float(srgb_to_linear(part)); };
        linear = {decoded(look.color.r), decoded(look.color.g), decoded(look.color.b), look.color.a};
    }

    // gx and gy tell how much denser the field is to the left and above.
    Rgba shade(double density, double gx, double gy) const {
        // The edge is a ramp 0.1 wide around the threshold: with a threshold of 0.5, a density of
        // 0.45 gives 0, 0.52 gives 0.7 and 0.55 gives 1.
        double coverage = std::clamp((density - look.threshold) * 10 + 0.5, 0.0, 1.0);
        if (coverage == 0) return {0, 0, 0, 0};
        // 0.0225 is 0.15 squared, so the normal has length 1 and the root is never 0. Where the
        // density is level, it points straight at the viewer.
        Vec3 normal = Vec3{gx, gy, 0.15} * (1 / std::sqrt(gx * gx + gy * gy + 0.0225));
        double shine = std::pow(std::max(0.0, dot(light, normal)), look.gloss);
        double lit = (1 - normal.z) * 0.3 + shine + 0.24 + 0.22 * std::cos(7 * normal.y);
        // The colour is multiplied by alpha and coverage here. Gain brightens only the colour, not
        // the returned alpha.
        double weight = linear.a * coverage * look.gain;
        return {float(linear.r * 0.84 * lit * weight), float(linear.g * lit * weight),
                float(linear.b * weight * (lit + 0.13)), float(linear.a * coverage)};
    }
};

}  // namespace

void flatten_mercury(ParticleFrame& frame) {
    for (ParticleSample& sample : frame.samples) sample.position.z = 0;
}

Result<LinearPicture, SimError> draw_mercury(const MercuryLook& look, const ParticleFrame& frame,
                                             uint32_t width, uint32_t height) {
    TRY(check(look, frame, width, height));
    const std::vector<double> field = build_field(frame, width, height);
    const Metal metal(look);
    LinearPicture picture{std::vector<Rgba>(field.size()), width, height};
    parallel_ranges(height, 16, [&](size_t top, size_t bottom) {
        for (size_t y = top; y < bottom; ++y) {
            const double* line = &field[y * width];
            // At the borders a pixel stands in for its absent neighbour, which keeps reads inside
            // the field; the difference then spans one pixel instead of two.
            const double* above = y > 0 ? line - width : line;
            const double* below = y + 1 < height ? line + width : line;
            for (size_t x = 0; x < width; ++x) {
                double left = line[x > 0 ? x - 1 : x], right = line[x + 1 < width ? x + 1 : x];
                picture.pixels[y * width + x] = metal.shade(line[x], left - right, above[x] - below[x]);
            }
        }
    });
    TRY(check_linear_picture(picture));
    return picture;
}

}  // namespace stage
