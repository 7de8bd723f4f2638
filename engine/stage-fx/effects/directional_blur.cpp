#include <cmath>

#include "stage-fx/effects/effects.h"
#include "stage-fx/effects/taps.h"
#include "stage-fx/shaders/directional_blur.wgsl.h"

namespace stage {
namespace {

constexpr int max_passes = 6;

// Averages evenly spaced samples on a line through each texel.
struct Line {
    Point way;    // of length 1
    double half;  // length to each side
    TapChain chain;

    // How far a smear of this length spreads the picture.
    Point reach(double length) const {
        return {std::ceil(std::abs(way.x) * length), std::ceil(std::abs(way.y) * length)};
    }
    // The distance between the taps of a pass.
    double spacing(int pass) const { return 2 * half / (chain.samples() - 1) * std::pow(chain.taps, pass); }
};

Line read_line(const EffectParams& params, const EffectContext& context) {
    const double angle = params.number("direction") * radians_per_degree;
    const double half = params.number("blur_length") * context.scale * 0.5;
    return {{std::sin(angle), -std::cos(angle)}, half, chain_taps(std::ceil(2 * half) + 1, max_passes)};
}

Result<PixelRect, EffectError> smeared_rect(const Line& line, const PixelRect& input,
                                            std::string_view too_large) {
    // Each pass reads between texels and so reaches one further.
    const Point reach = line.reach(line.half);
    return grow(input, reach.x + line.chain.passes, reach.y + line.chain.passes, too_large);
}

Result<EffectPlan, EffectError> plan(const EffectParams& params, const PixelRect& input,
                                     const EffectContext& context) {
    const Line line = read_line(params, context);
    if (!(line.half > 0)) return EffectPlan{.output = input, .pass_through = true};
    return EffectPlan{.output = TRY(smeared_rect(line, input, "결과 사각형이 너무 크다")),
                      .reads = std::ceil(line.half) + line.chain.passes};
}

Result<PassImage, EffectError> record(PassContext& run, const PassImage& input, const EffectParams& params,
                                      const EffectPlan& plan) {
    const Line line = read_line(params, run.context);
    const PixelRect all = TRY(smeared_rect(line, input.rect, "방향 흐림 사각형이 너무 크다"));
    const auto [passes, taps] = line.chain;

    // The first passes spread to each side as far as the taps of the last one are apart.
    const Point astray = line.reach(line.spacing(passes - 1));
    const PixelRect ways = straight_ways(input.rect, plan.output, astray.x + passes, astray.y + passes, all);
    std::vector<PixelRect> rects(passes, plan.output);
    for (int i = passes - 1; i > 0; --i) {
        const Point reach = line.reach((taps - 1) / 2.0 * line.spacing(i));
        rects[i - 1] = cut_to_reach(rects[i], reach.x + 1, reach.y + 1, ways);
    }
    PassImage image = input;
    for (int i = 0; i < passes; ++i) {
        const Point step = line.way * line.spacing(i);
        image = TRY(
            record_effect_pass(run, rects[i],
                               {.shader = "directional_blur",
                                .source = shaders::directional_blur,
                                .entry = "line",
                                .inputs = {image},
                                .params = pack(LineParams{{float(step.x), float(step.y)}, uint32_t(taps)}),
                                .loop = &PassLoops::line}));
    }
    return image;
}

}  // namespace

const BuiltinEffect directional_blur_effect = {"directional_blur", plan, record};

}  // namespace stage
