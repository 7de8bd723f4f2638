/*
 * Lets parts of a layer shine over their surroundings in three steps: one pass draws the source of
 * the light, the shared blur spreads it, and a last pass mixes the blurred light with the
 * untouched input. Planning and recording both take the blur sizes from read_blur, so the planned
 * rectangle fits the light that is drawn. A failing step ends the recording with its error.
 */
#include "stage-fx/effects/blur_settings.h"
#include "stage-fx/effects/effects.h"
#include "stage-fx/shaders/glow.wgsl.h"

namespace stage {
namespace {

BlurSettings read_blur(const EffectParams& params, const EffectContext& context) {
    // The size is worked out for a Gaussian, while the returned settings leave kernel and edge at
    // the defaults of BlurSettings, so a change to those defaults also changes this glow.
    const double size = blur_size(BlurKernel::Gaussian, params.number("glow_radius") * context.scale);
    const Point sizes = along_dimensions(params.text("glow_dimensions"), size);
    return {.x = sizes.x, .y = sizes.y};
}

GlowParams read_params(const EffectParams& params) {
    const bool by_alpha = params.text("glow_based_on") == "alpha_channel";
    const double threshold = params.number("glow_threshold");
    const std::string_view composite = params.text("composite_original");
    // The threshold is converted only when it is compared with linear colours, where 0.5 becomes
    // about 0.214. Alpha has no transfer curve, and under params.gamma the number is used as
    // given.
    return {.color_a = color_param_linear(params, "color_a"),
            .color_b = color_param_linear(params, "color_b"),
            .threshold = float(by_alpha || params.gamma ? threshold : srgb_to_linear(threshold)),
            .intensity = float(params.number("glow_intensity")),
            .by_alpha = by_alpha,
            .two_colors = params.text("glow_colors") == "a_and_b_colors",
            .composite = composite == "none"     ? 2u
                         : composite == "on_top" ? 1u
                                                 : 0u,
            .screen = params.text("glow_operation") == "screen"};
}

Result<EffectPlan, EffectError> plan(const EffectParams& params, const PixelRect& input,
                                     const EffectContext& context) {
    // If the layer itself isn't shown, a glow without light still changes the picture.
    if (!(params.number("glow_intensity") > 0) && params.text("composite_original") != "none")
        return EffectPlan{.output = input, .pass_through = true};
    return plan_blur(input, read_blur(params, context));
}

Result<PassImage, EffectError> record(PassContext& run, const PassImage& input, const EffectParams& params,
                                      const EffectPlan& plan) {
    const auto pass = [&](std::string_view entry, PassLoop PassLoops::*loop, std::vector<PassImage> inputs,
                          const PixelRect& target) {
        return record_effect_pass(run, target,
                                  {.shader = "glow",
                                   .source = shaders::glow,
                                   .entry = entry,
                                   .inputs = std::move(inputs),
                                   .params = pack(read_params(params)),
                                   .loop = loop});
    };
    const BlurSettings blur = read_blur(params, run.context);
    // The source is drawn only where the blur will read it for plan.output. This needs the same
    // kernel, edge and sizes that record_blur gets below, or the blur would miss texels at the
    // borders.
    const PixelRect read = blur_reads(input.rect, plan.output, blur.kernel, blur.edge, blur.x, blur.y);
    const PassImage source = TRY(pass("glow_source", &PassLoops::glow_source, {input}, read));
    const PassImage light = TRY(record_blur(run, source, plan.output, blur));
    return pass("glow_mix", &PassLoops::glow_mix, {input, light}, plan.output);
}

}  // namespace

const BuiltinEffect glow_effect = {"glow", plan, record};

}  // namespace stage
