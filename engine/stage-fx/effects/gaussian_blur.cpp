/*
 * Softens a layer by handing the work to the shared blur: plan asks plan_blur for the output
 * rectangle, and record then draws into that rectangle. Both derive their settings through
 * read_settings from the same parameters and scale, so the kernel, edge rule and sizes that are
 * drawn match the planned ones.
 */
#include "stage-fx/effects/blur_settings.h"
#include "stage-fx/effects/effects.h"

namespace stage {
namespace {

BlurSettings read_settings(const EffectParams& params, const EffectContext& context) {
    const BlurKernel kernel = read_kernel(params);
    const Point size = along_dimensions(params.text("dimensions"),
                                        blur_size(kernel, params.number("blurriness") * context.scale));
    return {kernel, read_repeat_edge(params), size.x, size.y};
}

Result<EffectPlan, EffectError> plan(const EffectParams& params, const PixelRect& input,
                                     const EffectContext& context) {
    const BlurSettings blur = read_settings(params, context);
    // Settings that don't blur skip plan_blur altogether, and the output rectangle stays that of
    // the input.
    if (!blur.blurs()) return EffectPlan{.output = input, .pass_through = true};
    return plan_blur(input, blur);
}

Result<PassImage, EffectError> record(PassContext& run, const PassImage& input, const EffectParams& params,
                                      const EffectPlan& plan) {
    return record_blur(run, input, plan.output, read_settings(params, run.context));
}

}  // namespace

const BuiltinEffect gaussian_blur_effect = {"gaussian_blur", plan, record};

}  // namespace stage
