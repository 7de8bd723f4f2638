/*
 * Sharpens in two steps: blurs the input, then gives a final pass both the input and the blurred
 * copy, with the amount and the threshold. The output keeps the input's rectangle, and plan
 * reports how far the blur reads around it.
 */
#include "stage-fx/effects/effects.h"
#include "stage-fx/shaders/unsharp_mask.wgsl.h"
#include "stage-fx/shared/blur.h"

namespace stage {
namespace {

Result<EffectPlan, EffectError> plan(const EffectParams& params, const PixelRect& input,
                                     const EffectContext& context) {
    // Without an amount or a radius, or with a threshold of 1 or more, the input passes through
    // unchanged.
    const bool sharpens =
        params.number("amount") > 0 && params.number("radius") > 0 && params.number("threshold") < 1;
    const double size = params.number("radius") * context.scale;
    return EffectPlan{
        .output = input, .pass_through = !sharpens, .reads = blur_reads_around(BlurKernel::Gaussian, size)};
}

Result<PassImage, EffectError> record(PassContext& run, const PassImage& input, const EffectParams& params,
                                      const EffectPlan& plan) {
    const double size = params.number("radius") * run.context.scale;
    // Clamp repeats the edge, so that transparency outside the input doesn't bleed into the
    // blurred copy.
    const PassImage blurred =
        TRY(blur_region(run, input, plan.output, BlurKernel::Gaussian, EdgeRule::Clamp, size, size));
    return record_effect_pass(
        run, plan.output,
        {.shader = "unsharp_mask",
         .source = shaders::unsharp_mask,
         .entry = "unsharp_mask",
         .inputs = {input, blurred},
         .params = pack(UnsharpMaskParams{float(params.number("amount")), float(params.number("threshold"))}),
         .loop = &PassLoops::unsharp_mask});
}

}  // namespace

const BuiltinEffect unsharp_mask_effect = {"unsharp_mask", plan, record};

}  // namespace stage
