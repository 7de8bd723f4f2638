/*
 * Lights a layer in a single pass with a straight band of light and a lit edge. The direction
 * becomes a unit vector across the band, and lengths and positions are scaled to texels before
 * they are packed for the shader. Planning and recording share rim_thickness, because the distance
 * read around each texel depends on it.
 */
#include <algorithm>
#include <cmath>

#include "stage-fx/effects/effects.h"
#include "stage-fx/loops/params.h"
#include "stage-fx/shaders/light_sweep.wgsl.h"

namespace stage {
namespace {

// Half a texel is the least thickness, so the edge never shrinks to zero: a thickness of 0.4 at
// scale 0.5 gives 0.5, not 0.2.
double rim_thickness(const EffectParams& params, const EffectContext& context) {
    return std::max(params.number("edge_thickness") * context.scale, 0.5);
}

Result<EffectPlan, EffectError> plan(const EffectParams& params, const PixelRect& input,
                                     const EffectContext& context) {
    // One of the two lights is enough to run the pass, but a width of zero switches off both, even
    // if the edge has an intensity of its own.
    const bool lit = params.number("sweep_intensity") > 0 || params.number("edge_intensity") > 0;
    return EffectPlan{.output = input,
                      .pass_through = !(lit && params.number("width") > 0),
                      .reads = rim_thickness(params, context) + 1};
}

Result<PassImage, EffectError> record(PassContext& run, const PassImage& input, const EffectParams& params,
                                      const EffectPlan& plan) {
    const double scale = run.context.scale;
    const double angle = params.number("direction") * radians_per_degree;
    const std::string_view shape = params.text("shape");
    // The normal has length 1, so distances along it stay in texels: 0 degrees gives (1, 0) and 90
    // degrees (0, 1). The shader gets half the width, so a width of 50 at scale 2 arrives as 50. A
    // shape other than smooth or sharp counts as 0.
    const LightSweepParams block = {
        .center = {float(params.number("center_x") * scale), float(params.number("center_y") * scale)},
        .normal = {float(std::cos(angle)), float(std::sin(angle))},
        .color = color_param_linear(params, "light_color"),
        .half = float(params.number("width") * scale * 0.5),
        .sweep = float(params.number("sweep_intensity")),
        .edge = float(params.number("edge_intensity")),
        .thickness = float(rim_thickness(params, run.context)),
        .shape = shape == "smooth"  ? 1u
                 : shape == "sharp" ? 2u
                                    : 0u,
        .reception = params.text("light_reception") == "composite"};
    return record_effect_pass(run, plan.output,
                              {.shader = "light_sweep",
                               .source = shaders::light_sweep,
                               .entry = "light_sweep",
                               .inputs = {input},
                               .params = pack(block),
                               .loop = &PassLoops::light_sweep});
}

}  // namespace

const BuiltinEffect light_sweep_effect = {"light_sweep", plan, record};

}  // namespace stage
