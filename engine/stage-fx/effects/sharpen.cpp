/*
 * Sharpens a picture in one pass that keeps its rectangle, with the amount as the single shader
 * parameter.
 */
#include "stage-fx/effects/effects.h"
#include "stage-fx/loops/params.h"
#include "stage-fx/shaders/sharpen.wgsl.h"

namespace stage {
namespace {

Result<EffectPlan, EffectError> plan(const EffectParams& params, const PixelRect& input,
                                     const EffectContext&) {
    // A texel needs its direct neighbours, hence one texel of reads. Writing the test as "not
    // greater than 0" makes zero, negative amounts and NaN all pass the input through.
    return EffectPlan{.output = input, .pass_through = !(params.number("sharpen_amount") > 0), .reads = 1};
}

Result<PassImage, EffectError> record(PassContext& run, const PassImage& input, const EffectParams& params,
                                      const EffectPlan& plan) {
    return record_effect_pass(run, plan.output,
                              {.shader = "sharpen",
                               .source = shaders::sharpen,
                               .entry = "sharpen",
                               .inputs = {input},
                               .params = pack(SharpenParams{float(params.number("sharpen_amount"))}),
                               .loop = &PassLoops::sharpen});
}

}  // namespace

const BuiltinEffect sharpen_effect = {"sharpen", plan, record};

}  // namespace stage
