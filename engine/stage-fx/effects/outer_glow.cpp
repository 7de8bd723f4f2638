/*
 * Surrounds a layer with coloured light: the input is blurred over a grown rectangle, and a second
 * pass colours the blurred picture and combines it with the input. Planning and recording derive
 * the blur from the same size, so the grown rectangle has room for all of the blur's reach.
 */
#include "stage-fx/effects/effects.h"
#include "stage-fx/shaders/outer_glow.wgsl.h"
#include "stage-fx/shared/blur.h"

namespace stage {
namespace {

// The blur gets a third of the scaled size: 30 at scale 2 gives 20.
double blur_size(const EffectParams& params, const EffectContext& context) {
    return params.number("size") * context.scale / 3;
}

Result<EffectPlan, EffectError> plan(const EffectParams& params, const PixelRect& input,
                                     const EffectContext& context) {
    // Without opacity the rectangle isn't grown either, so this comes before the growth that could
    // fail.
    if (!(params.number("opacity") > 0)) return EffectPlan{.output = input, .pass_through = true};
    const double size = blur_size(params, context), reach = blur_reach(BlurKernel::Gaussian, size);
    return EffectPlan{.output = TRY(grow(input, reach, reach, "결과 사각형이 너무 크다")),
                      .reads = blur_reads_around(BlurKernel::Gaussian, size)};
}

Result<PassImage, EffectError> record(PassContext& run, const PassImage& input, const EffectParams& params,
                                      const EffectPlan& plan) {
    const double size = blur_size(params, run.context);
    // Outside the input the blur finds transparency, so the light fades out there instead of
    // repeating the border texels.
    const PassImage blurred =
        TRY(blur_region(run, input, plan.output, BlurKernel::Gaussian, EdgeRule::Transparent, size, size));
    OuterGlowParams block = {color_param_linear(params, "color"), float(params.number("spread"))};
    block.color.w *= float(params.number("opacity"));
    return record_effect_pass(run, plan.output,
                              {.shader = "outer_glow",
                               .source = shaders::outer_glow,
                               .entry = "outer_glow",
                               .inputs = {input, blurred},
                               .params = pack(block),
                               .loop = &PassLoops::outer_glow});
}

}  // namespace

const BuiltinEffect outer_glow_effect = {"outer_glow", plan, record};

}  // namespace stage
