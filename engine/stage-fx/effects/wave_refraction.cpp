/*
 * Bends a picture in waves with one pass, and can add a highlight in radial mode. plan decides
 * between passing the input through, keeping its rectangle and growing it. record converts lengths
 * to texels and angles to radians, with the same scale as plan, so that the margin fits the
 * movement.
 */
#include <cmath>
#include <numbers>

#include "stage-fx/effects/effects.h"
#include "stage-fx/loops/params.h"
#include "stage-fx/shaders/wave_refraction.wgsl.h"

namespace stage {
namespace {

Result<EffectPlan, EffectError> plan(const EffectParams& params, const PixelRect& input,
                                     const EffectContext& context) {
    // Dispersion may be negative but still moves texels, so it counts by its magnitude.
    const double moved = params.number("amplitude") + std::abs(params.number("dispersion"));
    // Without movement there can still be a highlight, which stays within the input and needs no
    // margin.
    if (moved == 0) {
        const bool shines = params.text("mode") == "radial" && params.number("intensity") != 0;
        return EffectPlan{.output = input, .pass_through = !shines, .reads = 1};
    }
    // An amplitude of 6 and a dispersion of 3 at scale 1.5 move texels by up to 13.5, which gives
    // a margin of 14 + 1 = 15.
    const double margin = std::ceil(moved * context.scale) + 1;
    if (params.flag("repeat_edge")) return EffectPlan{.output = input, .reads = margin};
    return EffectPlan{.output = TRY(grow(input, margin, margin, "결과 사각형이 너무 크다")), .reads = margin};
}

Result<PassImage, EffectError> record(PassContext& run, const PassImage& input, const EffectParams& params,
                                      const EffectPlan& plan) {
    const double scale = run.context.scale;
    const auto length = [&](std::string_view name) { return float(params.number(name) * scale); };
    // The frequency is in radians per texel: a wavelength of 20 at scale 2 gives 2π / 40.
    const WaveRefractionParams block = {
        .center = {length("center_x"), length("center_y")},
        .amplitude = length("amplitude"),
        .frequency = float(2 * std::numbers::pi / (params.number("wavelength") * scale)),
        .phase = float(params.number("phase") * radians_per_degree),
        .dispersion = length("dispersion"),
        .radius = length("radius"),
        .roughness = float(params.number("roughness")),
        .repeat_edge = params.flag("repeat_edge"),
        .aspect = float(params.number("aspect")),
        .falloff = length("falloff"),
        .radial_mode = params.text("mode") == "radial",
        .highlight = color_param_linear(params, "highlight"),
        .intensity = float(params.number("intensity"))};
    return record_effect_pass(run, plan.output,
                              {.shader = "wave_refraction",
                               .source = shaders::wave_refraction,
                               .entry = "wave_refraction",
                               .inputs = {input},
                               .params = pack(block),
                               .loop = &PassLoops::wave_refraction});
}

}  // namespace

const BuiltinEffect wave_refraction_effect = {"wave_refraction", plan, record};

}  // namespace stage
