// Shadow and light that fall on the layer itself, from its edges inwards.
#include "stage-fx/effects/blur_settings.h"
#include "stage-fx/effects/effects.h"
#include "stage-fx/effects/silhouette.h"
#include "stage-fx/shaders/design_blend.wgsl.h"
#include "stage-fx/shaders/inner_style.wgsl.h"

namespace stage {
namespace {

struct Params {
    Vec4 color;
    Vec2 offset;
    float choke;
    uint32_t mode, center, over;
    float gain;
};

// The four plain modes also work on light beyond white; design tools know the others for colours up to it.
uint32_t mode_index(std::string_view name) {
    constexpr uint32_t design_modes = 100;
    if (name == "normal") return 0;
    if (name == "multiply") return 1;
    if (name == "screen") return 2;
    if (name == "add") return 3;
    return design_modes + design_blend_index(name);
}

Params read_params(const EffectParams& params) {
    Params block = {.color = color_param_linear(params, "color"),
                    .offset = {},
                    .choke = float(params.number("choke")),
                    .mode = mode_index(params.text("blend_mode")),
                    .center = params.text("source") == "center",
                    .over = params.text("composite") == "over",
                    .gain = float(params.number("silhouette_gain"))};
    block.color.w *= float(params.number("opacity"));
    return block;
}

Result<EffectPlan, EffectError> plan(const EffectParams& params, const PixelRect& input,
                                     const EffectContext&) {
    return EffectPlan{.output = input, .pass_through = !(params.number("opacity") > 0)};
}

Result<PassImage, EffectError> record_style(PassContext& run, const PassImage& input, const EffectPlan& plan,
                                            const Softening& softening, Point offset, Params block) {
    static const std::string source = std::string(shaders::inner_style) + std::string(shaders::design_blend);
    block.offset = {float(offset.x), float(offset.y)};
    const PassImage soft = TRY(soften_silhouette(run, input, softening, plan.output, offset));
    return record_effect_pass(run, plan.output,
                              {.shader = "inner_style",
                               .source = source,
                               .entry = "inner_style",
                               .inputs = {input, soft},
                               .params = pack(block)});
}

Result<PassImage, EffectError> record_shadow(PassContext& run, const PassImage& input,
                                             const EffectParams& params, const EffectPlan& plan) {
    const double scale = run.context.scale;
    const BlurKernel kernel = read_kernel(params);
    const Softening softening = {.spread = -params.number("spread") * scale,  // the hole shrinks
                                 .gain = float(params.number("silhouette_gain")),
                                 .kernel = kernel,
                                 .size = blur_size(kernel, params.number("size") * scale)};
    return record_style(run, input, plan, softening, read_offset(params, scale), read_params(params));
}

Result<PassImage, EffectError> record_glow(PassContext& run, const PassImage& input,
                                           const EffectParams& params, const EffectPlan& plan) {
    const double radius = params.number("size") * run.context.scale;
    return record_style(run, input, plan, {.size = blur_size(BlurKernel::Gaussian, radius)}, {},
                        read_params(params));
}

}  // namespace

const BuiltinEffect inner_shadow_effect = {"inner_shadow", plan, record_shadow};
const BuiltinEffect inner_glow_effect = {"inner_glow", plan, record_glow};

}  // namespace stage
