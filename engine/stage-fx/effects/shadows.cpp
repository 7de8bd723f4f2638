// Shadows that a layer casts onto whatever is behind it.
#include <cmath>

#include "stage-fx/effects/blur_settings.h"
#include "stage-fx/effects/effects.h"
#include "stage-fx/effects/silhouette.h"
#include "stage-fx/shaders/design_blend.wgsl.h"
#include "stage-fx/shaders/shadow.wgsl.h"

namespace stage {
namespace {

constexpr std::string_view too_large = "그림자 사각형이 너무 크다";

Softening read_softening(const EffectParams& params, double scale) {
    const BlurKernel kernel = read_kernel(params);
    // Lengths take the scale, but the gain multiplies alpha and must not. The two errors are the
    // same, since growing and blurring both enlarge one shadow.
    return {.spread = params.number("spread") * scale,
            .gain = float(params.number("silhouette_gain")),
            .kernel = kernel,
            .size = blur_size(kernel, params.number("softness") * scale),
            .spread_error = too_large,
            .blur_error = too_large};
}

double shadow_reads(const EffectParams& params, double scale) {
    return softening_reads(read_softening(params, scale), read_offset(params, scale));
}

// The area of the layer's soft silhouette after moving it. If it lies between texels, it covers one more.
Result<PixelRect, EffectError> shadow_rect(const EffectParams& params, const PixelRect& layer, double scale) {
    // The softened rectangle comes first and is moved as a whole, so the offset adds nothing to
    // the blur's margins.
    const PixelRect still = TRY(softened_rect(layer, read_softening(params, scale)));
    const Point offset = read_offset(params, scale);
    // The near sides move by the floor and the far sides by the ceiling. With an offset of 2.5, a
    // span from 10 to 20 becomes 12 to 23, which holds every texel that the moved shadow touches.
    const auto moved = irect_outset(still, -int64_t(std::floor(offset.x)), -int64_t(std::floor(offset.y)),
                                    int64_t(std::ceil(offset.x)), int64_t(std::ceil(offset.y)));
    if (!moved) return fail(EffectError::Invalid{std::string(too_large)});
    return *moved;
}

Result<PixelRect, EffectError> rect_with_layer(const PixelRect& shadow, const PixelRect& layer) {
    const auto both = irect_union(shadow, layer);
    if (!both) return fail(EffectError::Invalid{std::string(too_large)});
    return *both;
}

Result<EffectPlan, EffectError> plan_drop(const EffectParams& params, const PixelRect& input,
                                          const EffectContext& context) {
    const bool only = params.flag("shadow_only");
    // With shadow_only an opacity of 0 must still be drawn, because passing the input through
    // would show the layer itself.
    if (params.number("opacity") == 0 && !only) return EffectPlan{.output = input, .pass_through = true};
    const PixelRect shadow = TRY(shadow_rect(params, input, context.scale));
    // Without the layer the output is the shadow's rectangle alone, which need not overlap the
    // input.
    return EffectPlan{.output = only ? shadow : TRY(rect_with_layer(shadow, input)),
                      .reads = shadow_reads(params, context.scale)};
}

Result<EffectPlan, EffectError> plan_blended(const EffectParams& params, const PixelRect& input,
                                             const EffectContext& context) {
    if (params.number("opacity") == 0) return EffectPlan{.output = input, .pass_through = true};
    const PixelRect shadow = TRY(shadow_rect(params, input, context.scale));
    const PixelRect output = TRY(rect_with_layer(shadow, input));
    // The backdrop is requested for the whole output, less whatever lies outside the region if
    // there is one.
    return EffectPlan{.output = output,
                      .backdrop = context.region ? irect_intersection(output, *context.region) : output,
                      .reads = shadow_reads(params, context.scale)};
}

// Records both effects. `mode` blends the shadow with the backdrop; 0 needs no backdrop.
Result<PassImage, EffectError> record_shadow(PassContext& run, const PassImage& input,
                                             const EffectParams& params, const EffectPlan& plan,
                                             uint32_t mode) {
    // Static, so the two shader texts are joined on the first call and shared by both effects
    // afterwards.
    static const std::string source = std::string(shaders::shadow) + std::string(shaders::design_blend);
    const double scale = run.context.scale;
    // If the original picture is wanted but not there, the pointer is null and the input casts the
    // shadow instead.
    const PassImage* original = params.text("source") == "original" ? run.picture("source") : nullptr;
    const PassImage& shape = original ? *original : input;
    const Point offset = read_offset(params, scale);
    const Softening softening = read_softening(params, scale);
    // This image is not moved yet. The offset tells which part of it the output will need, and the
    // shader gets the same offset in its parameters to do the move.
    const PassImage soft = TRY(soften_silhouette(run, shape, softening, plan.output, offset));

    // The gain goes along because `shape` is bound as it came, while `soft` already includes it. A
    // knockout has to use the same coverage as the shadow: alpha 0.5 with a gain of 2 must hide
    // the shadow completely.
    ShadowParams block = {.color = color_param_linear(params, "color"),
                          .offset = {float(offset.x), float(offset.y)},
                          .mode = mode,
                          .only = params.flag("shadow_only"),
                          .knockout = !params.flag("show_behind"),
                          .gain = softening.gain};
    // Opacity goes into alpha alone. A colour with alpha 0.5 at opacity 0.5 ends up with 0.25.
    block.color.w *= float(params.number("opacity"));
    std::vector<PassImage> inputs = {input, soft, shape};
    // Any mode but 0 requires run.backdrop to be set, which is why plan_blended asks for one. It
    // has to stay the last input, so that the first three keep their places in both cases.
    if (mode != 0) inputs.push_back(*run.backdrop);
    return record_effect_pass(run, plan.output,
                              {.shader = "shadow",
                               .source = source,
                               .entry = "shadow",
                               .inputs = std::move(inputs),
                               .params = pack(block),
                               .loop = &PassLoops::shadow});
}

Result<PassImage, EffectError> record_drop(PassContext& run, const PassImage& input,
                                           const EffectParams& params, const EffectPlan& plan) {
    return record_shadow(run, input, params, plan, 0);
}

Result<PassImage, EffectError> record_blended(PassContext& run, const PassImage& input,
                                              const EffectParams& params, const EffectPlan& plan) {
    // A blend mode with index 0 takes the same path as a plain drop shadow and leaves the backdrop
    // unread.
    return record_shadow(run, input, params, plan, design_blend_index(params.text("blend_mode")));
}

}  // namespace

const BuiltinEffect drop_shadow_effect = {"drop_shadow", plan_drop, record_drop};
const BuiltinEffect blended_shadow_effect = {"blended_shadow", plan_blended, record_blended};

}  // namespace stage
