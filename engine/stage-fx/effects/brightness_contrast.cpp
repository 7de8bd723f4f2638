/*
 * Changes brightness and contrast through a lookup table of output values for evenly spaced
 * inputs. Planning skips the pass if both settings are 0 and otherwise keeps the rectangle, as no
 * texel depends on its neighbours. Recording builds one curve and hands it over once for each of
 * the three colours.
 */
#include <algorithm>
#include <cmath>

#include "stage-fx/effects/effects.h"
#include "stage-fx/shared/blur.h"

namespace stage {
namespace {

constexpr int32_t steps = 4096;  // in a curve

Result<EffectPlan, EffectError> plan(const EffectParams& params, const PixelRect& input,
                                     const EffectContext&) {
    const bool changes = params.number("brightness") != 0 || params.number("contrast") != 0;
    return EffectPlan{.output = input, .pass_through = !changes, .reads = 0};
}

// Works around the middle grey as people see it, so in sRGB. Maps the picture's own values to adjusted ones.
std::vector<float> build_curve(double brightness, double contrast, bool gamma) {
    // A contrast of 1 gives a slope of 100 instead of a division by zero, and -1 gives 0, which
    // turns everything grey.
    const double slope = contrast >= 0 ? 1 / (1 - 0.99 * contrast) : 1 + contrast;
    std::vector<float> curve;
    curve.reserve(steps + 1);
    // Includes both ends, so 4096 steps need 4097 entries.
    for (int i = 0; i <= steps; ++i) {
        const double held = double(i) / steps, seen = gamma ? held : linear_to_srgb(held);
        const double wanted = std::clamp(slope * (brightness + seen - 0.5) + 0.5, 0.0, 1.0);
        curve.push_back(float(gamma ? wanted : srgb_to_linear(wanted)));
    }
    return curve;
}

Result<PassImage, EffectError> record(PassContext& run, const PassImage& input, const EffectParams& params,
                                      const EffectPlan& plan) {
    const std::vector<float> curve =
        build_curve(params.number("brightness"), params.number("contrast"), params.gamma);
    std::vector<float> curves;
    // The copies lie one after another, each steps + 1 long.
    for (int channel = 0; channel < 3; ++channel) curves.insert(curves.end(), curve.begin(), curve.end());
    return record_ops_pass(run, plan.output, "curve", {input}, {.radius = steps, .a = {}, .b = {}},
                           std::move(curves), &PassLoops::curve);
}

}  // namespace

const BuiltinEffect brightness_contrast_effect = {"brightness_contrast", plan, record};

}  // namespace stage
