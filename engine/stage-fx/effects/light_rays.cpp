/*
 * Smears the light of a layer outwards from a centre and mixes the rays with the picture. A first
 * pass draws the source of the light, a chain of smearing passes follows in which each one reads
 * the image before it, and a last pass combines the result with the input. The rectangles are
 * worked out backwards, from the final output to the source, before anything is drawn. Planning
 * and recording use the same radius and chain, so the planned margin covers the rays.
 */
#include <algorithm>
#include <cmath>

#include "stage-fx/effects/effects.h"
#include "stage-fx/effects/taps.h"
#include "stage-fx/shaders/light_rays.wgsl.h"

namespace stage {
namespace {

// A long smear is a chain of short ones whose taps are farther and farther apart.
struct Schedule {
    TapChain chain;
    double spacing;   // for the first pass, in texels
    double softness;  // how much less the far end counts

    // Each pass starts where the reach of the earlier ones ends. With 4 taps and 3 passes the
    // steps are 1, 4 and 16 spacings, so the farthest sample lies 3 + 12 + 48 = 63 spacings out
    // and none is counted twice.
    double step(int pass) const { return spacing * std::pow(chain.taps, pass); }
    // Exponentials multiply when passes are chained, so the short smears together fall off like
    // one long exponential. At softness 1 the farthest sample counts about 0.0025 times the
    // nearest; at softness 0 every weight is 1 / taps. Dividing by the sum keeps the brightness
    // unchanged in each pass.
    std::vector<float> weights(int pass) const {
        std::vector<double> raw(chain.taps);
        double sum = 0;
        for (int k = 0; k < chain.taps; ++k)
            sum += raw[k] = std::exp(-6 * softness * k * std::pow(chain.taps, pass) / (chain.samples() - 1));
        std::vector<float> weights;
        for (double weight : raw) weights.push_back(float(weight / sum));
        return weights;
    }
};

Schedule make_schedule(double radius, double softness) {
    // The chain decides how many samples there really are. Dividing the radius by the gaps between
    // them puts the last sample exactly one radius away, however many that is.
    const TapChain chain = chain_taps(std::ceil(radius) + 1);
    return {chain, radius / (chain.samples() - 1), softness};
}

double rays_radius(const EffectParams& params, const EffectContext& context) {
    return params.number("radius") * context.scale;
}

Result<PixelRect, EffectError> rays_rect(const PixelRect& input, double radius, const Schedule& schedule,
                                         std::string_view message) {
    // The extra texel for each pass matches the one that read_rect adds to a pass's reach: a
    // radius of 99.5 with 3 passes gives a margin of 103.
    const double margin = std::ceil(radius) + schedule.chain.passes;
    return grow(input, margin, margin, message);
}

Result<EffectPlan, EffectError> plan(const EffectParams& params, const PixelRect& input,
                                     const EffectContext& context) {
    const bool shines = params.number("intensity") > 0 && params.number("radius") > 0;
    // With rays_only the picture itself is left out, so missing rays still change the result and
    // the effect has to run.
    if (!shines && params.text("transfer_mode") != "rays_only")
        return EffectPlan{.output = input, .pass_through = true};
    const double radius = rays_radius(params, context);
    // Softness changes only the weights, never the rectangle or the reach, so 0 will do here.
    const Schedule schedule = make_schedule(radius, 0);
    return EffectPlan{.output = TRY(rays_rect(input, radius, schedule, "결과 사각형이 너무 크다")),
                      .reads = std::ceil(radius) + schedule.chain.passes};
}

// The area that a pass reads in the picture before it, which has texels only in `all`.
PixelRect read_rect(const Schedule& schedule, int pass, const PixelRect& target, const PixelRect& all) {
    // The distance to the farthest tap, rounded up, plus one texel: 4 taps at a step of 2.5 reach
    // 7.5 texels and give 9.
    const double reach = std::ceil(schedule.step(pass) * (schedule.chain.taps - 1)) + 1;
    return cut_to_reach(target, reach, reach, all);
}

Result<PassImage, EffectError> record(PassContext& run, const PassImage& input, const EffectParams& params,
                                      const EffectPlan& plan) {
    const double scale = run.context.scale;
    const double radius = rays_radius(params, run.context);
    const Schedule schedule = make_schedule(radius, params.number("warp_softness"));
    const PixelRect rays = TRY(rays_rect(input.rect, radius, schedule, "빛줄기 사각형이 너무 크다"));
    const std::string_view mode = params.text("transfer_mode");
    LightRaysParams block = {
        .center = {float(params.number("center_x") * scale), float(params.number("center_y") * scale)},
        .step = 0,
        .taps = 0,
        .color = color_param_linear(params, "color"),
        .threshold = float(params.number("threshold")),
        .intensity = float(params.number("intensity")),
        .from_source = params.flag("color_from_source"),
        .mode = mode == "screen"      ? 1u
                : mode == "rays_only" ? 2u
                                      : 0u};
    // The block is captured by reference and packed at each call, so the step and taps set just
    // before a call are the ones which that pass gets.
    const auto pass = [&](const PixelRect& target, std::string_view entry, PassLoop PassLoops::*loop,
                          std::vector<PassImage> inputs, std::vector<float> weights = {}) {
        return record_effect_pass(run, target,
                                  {.shader = "light_rays",
                                   .source = shaders::light_rays,
                                   .entry = entry,
                                   .inputs = std::move(inputs),
                                   .params = pack(block),
                                   .weights = std::move(weights),
                                   .loop = loop});
    };

    const int passes = schedule.chain.passes;
    std::vector<PixelRect> rects(passes, plan.output);
    const PixelRect ways = straight_ways(input.rect, plan.output, passes, passes, rays);
    // Pass i reads what pass i - 1 drew, so each rectangle follows from the one after it. With 3
    // passes, rects[2] is the output, then rects[1] and rects[0] are derived from it in turn.
    for (int i = passes - 1; i > 0; --i) rects[i - 1] = read_rect(schedule, i, rects[i], ways);
    PassImage image = TRY(
        pass(read_rect(schedule, 0, rects[0], input.rect), "rays_source", &PassLoops::rays_source, {input}));
    for (int i = 0; i < passes; ++i) {
        block.step = float(schedule.step(i));
        block.taps = uint32_t(schedule.chain.taps);
        image = TRY(pass(rects[i], "rays_outward", &PassLoops::rays_outward, {image}, schedule.weights(i)));
    }
    return pass(plan.output, "rays_mix", &PassLoops::rays_mix, {input, image});
}

}  // namespace

const BuiltinEffect light_rays_effect = {"light_rays", plan, record};

}  // namespace stage
