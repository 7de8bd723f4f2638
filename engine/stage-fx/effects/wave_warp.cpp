/*
 * Shifts texels in a sine wave that can travel with time. plan grows the output only by as much as
 * the movement needs in x and y, and record gives the shader the axis along which the wave runs,
 * its frequency in radians per texel and its phase at the run's time.
 */
#include <algorithm>
#include <cmath>
#include <numbers>

#include "stage-fx/effects/effects.h"
#include "stage-fx/loops/params.h"
#include "stage-fx/shaders/wave_warp.wgsl.h"

namespace stage {
namespace {

// The cosine of 90° isn't exactly 0, but the movement that remains is invisible.
double margin(double moved) {
    // At 90° an amplitude of 7 leaves about 4e-16 along x. Without the subtraction, ceil would
    // make a whole texel of it.
    return std::max(std::ceil(std::abs(moved) - 1e-6), 0.0);
}

Result<EffectPlan, EffectError> plan(const EffectParams& params, const PixelRect& input,
                                     const EffectContext& context) {
    const double amplitude = params.number("amplitude") * context.scale;
    const double reads = std::abs(amplitude) + 2;
    if (amplitude == 0 || params.flag("repeat_edge"))
        return EffectPlan{.output = input, .pass_through = amplitude == 0, .reads = reads};
    // Texels move at a right angle to the wave's direction.
    const double angle = params.number("direction") * radians_per_degree;
    // An amplitude of 7 at 30° moves texels by 6.06 and 3.5, so the output grows by 7 and 4.
    return EffectPlan{.output = TRY(grow(input, margin(amplitude * std::cos(angle)),
                                         margin(amplitude * std::sin(angle)), "결과 사각형이 너무 크다")),
                      .reads = reads};
}

Result<PassImage, EffectError> record(PassContext& run, const PassImage& input, const EffectParams& params,
                                      const EffectPlan& plan) {
    const double scale = run.context.scale;
    const double angle = params.number("direction") * radians_per_degree;
    // Only the fraction of the turns is used below, so that the float phase stays precise after a
    // long time. floor also suits negative speeds: -0.25 turns become 0.75.
    const double turns = params.number("phase") / 360 + run.context.time * params.number("wave_speed");
    // The axis (sin, -cos) is at a right angle to (cos, sin), the movement for which plan makes
    // room.
    const WaveWarpParams block = {
        .axis = {float(std::sin(angle)), float(-std::cos(angle))},
        .amplitude = float(params.number("amplitude") * scale),
        .frequency = float(2 * std::numbers::pi / (params.number("wavelength") * scale)),
        .phase = float(2 * std::numbers::pi * (turns - std::floor(turns))),
        .repeat_edge = params.flag("repeat_edge")};
    return record_effect_pass(run, plan.output,
                              {.shader = "wave_warp",
                               .source = shaders::wave_warp,
                               .entry = "wave_warp",
                               .inputs = {input},
                               .params = pack(block),
                               .loop = &PassLoops::wave_warp});
}

}  // namespace

const BuiltinEffect wave_warp_effect = {"wave_warp", plan, record};

}  // namespace stage
