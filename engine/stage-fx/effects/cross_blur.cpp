/*
 * Blurs a picture once along each axis and combines the two results, which makes a cross of a
 * single spot. Both blurs start from the input, not from each other, so nothing spreads
 * diagonally. Planning uses both sizes together, and recording draws both blurs into that
 * rectangle so that their texels line up for the last pass.
 */
#include "stage-fx/effects/blur_settings.h"
#include "stage-fx/effects/effects.h"
#include "stage-fx/shaders/cross_blur.wgsl.h"

namespace stage {
namespace {

BlurSettings read_settings(const EffectParams& params, const EffectContext& context) {
    const auto size = [&](std::string_view name) {
        // The radius is multiplied by the scale before it becomes a blur size, so the look doesn't
        // depend on the scale.
        return blur_size(BlurKernel::Gaussian, params.number(name) * context.scale);
    };
    return {BlurKernel::Gaussian, read_repeat_edge(params), size("radius_x"), size("radius_y")};
}

Result<EffectPlan, EffectError> plan(const EffectParams& params, const PixelRect& input,
                                     const EffectContext& context) {
    const BlurSettings blur = read_settings(params, context);
    // Unless the mode is "none", even two sharp pictures add up to something new.
    if (!blur.blurs() && params.text("transfer_mode") == "none")
        return EffectPlan{.output = input, .pass_through = true};
    return plan_blur(input, blur);
}

Result<PassImage, EffectError> record(PassContext& run, const PassImage& input, const EffectParams& params,
                                      const EffectPlan& plan) {
    BlurSettings across = read_settings(params, run.context), down = across;
    // With one size at 0, each copy blurs along the other axis alone. The kernel and edge rule
    // stay shared.
    across.y = 0;
    down.x = 0;
    // Modes other than add and screen reach the shader as 0.
    const std::string_view mode = params.text("transfer_mode");
    return record_effect_pass(run, plan.output,
                              {.shader = "cross_blur",
                               .source = shaders::cross_blur,
                               .entry = "cross_blur",
                               .inputs = {TRY(record_blur(run, input, plan.output, across)),
                                          TRY(record_blur(run, input, plan.output, down))},
                               .params = pack(CrossBlurParams{mode == "add"      ? 1u
                                                              : mode == "screen" ? 2u
                                                                                 : 0u}),
                               .loop = &PassLoops::cross_blur});
}

}  // namespace

const BuiltinEffect cross_blur_effect = {"cross_blur", plan, record};

}  // namespace stage
