/*
 * Changes the tones and colours of a layer in one pass that looks values up in tables built
 * beforehand. The tables lie one after another in a single list of floats, which starts with those
 * for the colour encoding, and the parameter block tells the shader where each adjustment's part
 * begins. Saturation, tint and temperature need no table and travel as plain numbers.
 */
#include <algorithm>

#include "stage-fx/effects/adjust_tables.h"
#include "stage-fx/effects/effects.h"
#include "stage-fx/shaders/image_adjust.wgsl.h"

namespace stage {
namespace {

constexpr std::string_view adjustments[] = {"exposure", "contrast",   "saturation", "temperature",
                                            "tint",     "highlights", "shadows"};

Result<EffectPlan, EffectError> plan(const EffectParams& params, const PixelRect& input,
                                     const EffectContext&) {
    // Zero is the neutral value of every name in the list, negative amounts count as changes too,
    // and one nonzero amount is enough to run the pass.
    const bool changes =
        std::ranges::any_of(adjustments, [&](std::string_view name) { return params.number(name) != 0; });
    return EffectPlan{.output = input, .pass_through = !changes, .reads = 0};
}

Result<PassImage, EffectError> record(PassContext& run, const PassImage& input, const EffectParams& params,
                                      const EffectPlan& plan) {
    std::vector<float> tables = encoding_tables(params.gamma ? "gamma" : params.text("space"));
    // The position is taken before the new values are appended. If the list holds 512 floats and
    // the build returns 256, the result is 512 and the next table begins at 768. An amount of zero
    // adds nothing and gives 0, which no real table can have while the encoding tables fill the
    // front.
    const auto add = [&](std::string_view name, auto&& build) -> uint32_t {
        const double amount = params.number(name);
        if (amount == 0) return 0;
        const auto begin = uint32_t(tables.size());
        const std::vector<float> more = build(amount);
        tables.insert(tables.end(), more.begin(), more.end());
        return begin;
    };
    const auto tone = [](Tone tone) {
        return [tone](double amount) { return build_tone_tables(tone, amount); };
    };
    constexpr double furthest_white = 30;
    // Braced initializers run in written order, so the tables follow as exposure, contrast,
    // highlights and shadows. All of them must be in place before the list is moved into the pass.
    const ImageAdjustParams block = {.exposure = add("exposure", build_exposure_tables),
                                     .contrast = add("contrast", tone(Tone::Contrast)),
                                     .highlights = add("highlights", tone(Tone::Highlights)),
                                     .shadows = add("shadows", tone(Tone::Shadows)),
                                     .white = {float(params.number("tint") * furthest_white),
                                               float(params.number("temperature") * furthest_white)},
                                     .saturation = float(params.number("saturation"))};
    return record_effect_pass(run, plan.output,
                              {.shader = "image_adjust",
                               .source = shaders::image_adjust,
                               .entry = "image_adjust",
                               .inputs = {input},
                               .params = pack(block),
                               .weights = std::move(tables),
                               .loop = &PassLoops::image_adjust});
}

}  // namespace

const BuiltinEffect image_adjust_effect = {"image_adjust", plan, record};

}  // namespace stage
