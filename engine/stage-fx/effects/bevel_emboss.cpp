/*
 * Lights a layer as if its edge were a slope. The silhouette is blurred into a height map,
 * `bevel_shade` turns the heights into light and shade, an optional blur softens these, and
 * `bevel_apply` puts them on the layer. Areas are worked out backwards from the output before
 * anything is drawn, since each pass must cover what the next one reads.
 */
#include <algorithm>
#include <cmath>

#include "stage-fx/effects/blur_settings.h"
#include "stage-fx/effects/effects.h"
#include "stage-fx/effects/silhouette.h"
#include "stage-fx/shaders/bevel_emboss.wgsl.h"

namespace stage {
namespace {

// The number is packed into the shader's parameters, so the order here must match the shader.
enum Style : uint32_t { InnerBevel, OuterBevel, Emboss, PillowEmboss };

// Any other text counts as an inner bevel.
Style read_style(const EffectParams& params) {
    const std::string_view style = params.text("style");
    return style == "outer_bevel"     ? OuterBevel
           : style == "emboss"        ? Emboss
           : style == "pillow_emboss" ? PillowEmboss
                                      : InnerBevel;
}

// Half of the size is on each side of the edge.
double height_blur(const EffectParams& params, double scale) {
    // Used directly as the size of a Gaussian: a size of 10 at scale 2 gives a standard deviation
    // of 10 texels.
    return params.number("size") * scale / 2;
}

BevelParams read_params(const EffectParams& params, double scale) {
    const double direction = params.number("light_direction") * radians_per_degree;
    const double altitude = params.number("light_altitude") * radians_per_degree;
    const auto color = [&](std::string_view color, std::string_view opacity) {
        Vec4 linear = color_param_linear(params, color);
        linear.w *= float(params.number(opacity));
        return linear;
    };
    const double sign = params.text("bevel_direction") == "down" ? -1 : 1;
    // A vector of length 1 towards the light. Direction 0 points to negative y and 90 to positive
    // x. For example, direction 90 with altitude 30 gives (0.866, 0, 0.5), and at altitude 90 the
    // direction no longer matters.
    return {.light = {float(std::cos(altitude) * std::sin(direction)),
                      float(-std::cos(altitude) * std::cos(direction)), float(std::sin(altitude))},
            .highlight = color("highlight_color", "highlight_opacity"),
            .shadow = color("shadow_color", "shadow_opacity"),
            .slope = float(sign * params.number("depth") * std::max(params.number("size") * scale, 1.0)),
            .style = read_style(params)};
}

// The area that has slopes; an inner bevel stays within the layer.
Result<PixelRect, EffectError> sloped_rect(const EffectParams& params, const PixelRect& layer, double scale,
                                           std::string_view too_large) {
    if (read_style(params) == InnerBevel) return layer;
    const double margin = blur_reach(BlurKernel::Gaussian, height_blur(params, scale)) + 1;
    return grow(layer, margin, margin, too_large);
}

Result<EffectPlan, EffectError> plan(const EffectParams& params, const PixelRect& input,
                                     const EffectContext& context) {
    const bool lit = params.number("highlight_opacity") > 0 || params.number("shadow_opacity") > 0;
    // Without depth, or with both opacities at 0, there is nothing to draw.
    if (!(params.number("depth") > 0 && lit)) return EffectPlan{.output = input, .pass_through = true};
    const double soften = blur_size(BlurKernel::Gaussian, params.number("soften") * context.scale);
    // The blurs run one after the other, so their distances add up.
    const double reads = blur_reads_around(BlurKernel::Gaussian, height_blur(params, context.scale)) +
                         blur_reads_around(BlurKernel::Gaussian, soften) + 2;
    return EffectPlan{.output = TRY(sloped_rect(params, input, context.scale, "결과 사각형이 너무 크다")),
                      .reads = reads};
}

Result<PassImage, EffectError> record(PassContext& run, const PassImage& input, const EffectParams& params,
                                      const EffectPlan& plan) {
    const double scale = run.context.scale;
    const auto pass = [&](std::string_view entry, PassLoop PassLoops::*loop, std::vector<PassImage> inputs,
                          const PixelRect& target) {
        return record_effect_pass(run, target,
                                  {.shader = "bevel_emboss",
                                   .source = shaders::bevel_emboss,
                                   .entry = entry,
                                   .inputs = std::move(inputs),
                                   .params = pack(read_params(params, scale)),
                                   .loop = loop});
    };
    // Taken from the whole input, not from `plan.output`, because the softening repeats the shades
    // at the border of this area.
    const PixelRect all = TRY(sloped_rect(params, input.rect, scale, "경사 사각형이 너무 크다"));
    const double soften = blur_size(BlurKernel::Gaussian, params.number("soften") * scale);
    // The part of the slopes that the softening reads to fill the output. Heights and shades are
    // made only for this part.
    const PixelRect shaded =
        blur_reads(all, plan.output, BlurKernel::Gaussian, EdgeRule::Clamp, soften, soften);
    const PassImage heights =
        TRY(soften_silhouette(run, input, {.size = height_blur(params, scale)}, shaded));
    PassImage shades = TRY(pass("bevel_shade", &PassLoops::bevel_shade, {heights}, shaded));
    // Without softening the shades are used as they are.
    if (soften > 0)
        shades =
            TRY(blur_region(run, shades, plan.output, BlurKernel::Gaussian, EdgeRule::Clamp, soften, soften));
    return pass("bevel_apply", &PassLoops::bevel_apply, {input, shades}, plan.output);
}

}  // namespace

const BuiltinEffect bevel_emboss_effect = {"bevel_emboss", plan, record};

}  // namespace stage
