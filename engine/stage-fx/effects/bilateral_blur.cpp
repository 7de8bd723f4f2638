/*
 * Blurs while keeping edges, by weighting each neighbour by its distance and by how much its
 * colour differs from the centre. Both weights are computed here as one array, so the shader and
 * the processor loop only look them up. `plan` skips radii below half a texel and a threshold of
 * 0, and `record` relies on that: it divides by the number of taps, and the weights divide by the
 * threshold.
 */
#include <algorithm>
#include <cmath>

#include "stage-fx/effects/effects.h"
#include "stage-fx/shaders/bilateral_blur.wgsl.h"

namespace stage {
namespace {

constexpr int max_taps = 10;      // on each side; wide blurs skip texels
constexpr double max_unlike = 4;  // the squared difference between black and white, including alpha
constexpr int unlike_steps = 256;

double read_radius(const EffectParams& params, const EffectContext& context) {
    return params.number("radius") * context.scale;
}

Result<EffectPlan, EffectError> plan(const EffectParams& params, const PixelRect& input,
                                     const EffectContext& context) {
    const double radius = read_radius(params, context);
    const bool blurs = radius >= 0.5 && params.number("threshold") > 0;
    return EffectPlan{.output = input, .pass_through = !blurs, .reads = std::ceil(radius) + 1};
}

// First the weights by distance, row by row, then the weights by difference from the centre.
std::vector<float> build_weights(int taps, double stride, double radius, double threshold) {
    // With 10 taps there are 21 * 21 = 441 weights by distance, followed by 257 by difference.
    std::vector<float> weights;
    for (int y = -taps; y <= taps; ++y)
        for (int x = -taps; x <= taps; ++x) {
            const double away = stride * stride * (x * x + y * y), all = radius * radius;
            // The radius is two standard deviations, so the weight at its end is exp(-2), about
            // 0.135. Corners outside the circle get 0. The small allowance keeps the outermost
            // taps when rounding puts them just past the radius.
            weights.push_back(away <= all + 1e-9 ? float(std::exp(-away / (all / 2))) : 0);
        }
    // Entry i stands for a squared difference of i / 64, up to the largest possible.
    for (int i = 0; i <= unlike_steps; ++i)
        weights.push_back(
            float(std::exp(-(double(i) / unlike_steps) * max_unlike / (2 * threshold * threshold))));
    return weights;
}

Result<PassImage, EffectError> record(PassContext& run, const PassImage& input, const EffectParams& params,
                                      const EffectPlan& plan) {
    const double radius = read_radius(params, run.context);
    const int taps = int(std::min(std::ceil(radius), double(max_taps)));
    // A radius of 25 gives 10 taps that are 2.5 texels apart, and one of 2.5 gives 3 taps with a
    // stride of about 0.83. Only whole radii up to 10 have a stride of exactly 1, where every tap
    // hits a texel and the simpler entry point is used.
    const double stride = radius / taps;
    return record_effect_pass(run, plan.output,
                              {.shader = "bilateral_blur",
                               .source = shaders::bilateral_blur,
                               .entry = stride == 1 ? "bilateral_on_texels" : "bilateral",
                               .inputs = {input},
                               .params = pack(BilateralParams{taps, float(stride), float(max_unlike)}),
                               .weights = build_weights(taps, stride, radius, params.number("threshold")),
                               .loop = &PassLoops::bilateral});
}

}  // namespace

const BuiltinEffect bilateral_blur_effect = {"bilateral_blur", plan, record};

}  // namespace stage
