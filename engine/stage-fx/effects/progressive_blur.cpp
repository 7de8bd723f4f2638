/*
 * Blurs a picture by an amount that changes between two points, each with its own radius. plan()
 * derives the output and the reads from a single size for the whole ramp. record() then reads the
 * same ramp again from the same parameters and draws it into the planned rectangle.
 */
#include "stage-fx/effects/blur_settings.h"
#include "stage-fx/effects/effects.h"
#include "stage-fx/shared/progressive.h"

namespace stage {
namespace {

constexpr BlurKernel kernel = BlurKernel::Tent;

BlurRamp read_ramp(const EffectParams& params, const EffectContext& context) {
    // Positions and radii share the scale, so a start_radius of 20 at scale 0.5 becomes 10.
    const auto length = [&](std::string_view name) { return params.number(name) * context.scale; };
    return {.start = {length("start_x"), length("start_y")},
            .end = {length("end_x"), length("end_y")},
            .start_size = length("start_radius"),
            .end_size = length("end_radius")};
}

Result<EffectPlan, EffectError> plan(const EffectParams& params, const PixelRect& input,
                                     const EffectContext& context) {
    const double top = read_ramp(params, context).top();
    if (top <= 0.01) return EffectPlan{.output = input, .pass_through = true};
    const double reads = blur_reads_around(kernel, top);
    // With a transparent edge the blur spills past the input, so the output grows below. The other
    // rules keep the input's rectangle.
    if (read_edge(params) != EdgeRule::Transparent) return EffectPlan{.output = input, .reads = reads};
    const double reach = blur_reach(kernel, top);
    return EffectPlan{.output = TRY(grow(input, reach, reach, "결과 사각형이 너무 크다")), .reads = reads};
}

Result<PassImage, EffectError> record(PassContext& run, const PassImage& input, const EffectParams& params,
                                      const EffectPlan& plan) {
    return progressive_blur_levels(run, input, plan.output, kernel, read_ramp(params, run.context),
                                   read_edge(params));
}

}  // namespace

const BuiltinEffect progressive_blur_effect = {"progressive_blur", plan, record};

}  // namespace stage
