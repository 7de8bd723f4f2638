// Shadow and light that fall onto the layer itself, from its edges inwards.
#include "stage-fx/effects/blur_settings.h"
#include "stage-fx/effects/effects.h"
#include "stage-fx/effects/silhouette.h"
#include "stage-fx/shaders/design_blend.wgsl.h"
#include "stage-fx/shaders/inner_style.wgsl.h"

namespace stage {
namespace {

// The four simple modes also work for light brighter than white; design tools define the others only up to
// white.
uint32_t mode_index(std::string_view name) {
    // The offset keeps the design modes clear of the simple ones, which use 0 to 3: a design blend
    // with index 5 becomes 105.
    constexpr uint32_t design_modes = 100;
    if (name == "normal") return 0;
    if (name == "multiply") return 1;
    if (name == "screen") return 2;
    if (name == "add") return 3;
    return design_modes + design_blend_index(name);
}

InnerStyleParams read_params(const EffectParams& params) {
    // The offset stays zero here because it depends on the shape and the scale; record fills it in
    // before the block is packed.
    InnerStyleParams block = {.color = color_param_linear(params, "color"),
                              .offset = {},
                              .choke = float(params.number("choke")),
                              .mode = mode_index(params.text("blend_mode")),
                              .center = params.text("source") == "center",
                              .over = params.text("composite") == "over",
                              .gain = float(params.number("silhouette_gain"))};
    // Opacity is folded into the fourth component alone: a w of 0.8 at opacity 0.5 becomes 0.4,
    // and the block needs no field of its own for it.
    block.color.w *= float(params.number("opacity"));
    return block;
}

// The silhouette whose outside casts the shadow or light onto the layer.
struct Shape {
    Softening softening;
    Point offset;
};

// Lengths grow with the scale, while the gain is a plain factor and doesn't: a spread of 4 at
// scale 2 is passed on as -8.
Shape shadow_shape(const EffectParams& params, double scale) {
    const BlurKernel kernel = read_kernel(params);
    return {{.spread = -params.number("spread") * scale,  // makes the hole smaller
             .gain = float(params.number("silhouette_gain")),
             .kernel = kernel,
             .size = blur_size(kernel, params.number("size") * scale)},
            read_offset(params, scale)};
}

// A glow has no shift, and it leaves spread, gain and kernel at the defaults of Softening. Only
// the size is set, worked out for a Gaussian.
Shape glow_shape(const EffectParams& params, double scale) {
    return {{.size = blur_size(BlurKernel::Gaussian, params.number("size") * scale)}, {}};
}

// The shape reader is a template argument, so one body serves both effects. The output never grows
// beyond the input, as the light falls inwards; the softening only adds to what is read around
// each texel.
template <auto read_shape>
Result<EffectPlan, EffectError> plan(const EffectParams& params, const PixelRect& input,
                                     const EffectContext& context) {
    const auto [softening, offset] = read_shape(params, context.scale);
    return EffectPlan{.output = input,
                      .pass_through = !(params.number("opacity") > 0),
                      .reads = softening_reads(softening, offset)};
}

template <auto read_shape>
Result<PassImage, EffectError> record(PassContext& run, const PassImage& input, const EffectParams& params,
                                      const EffectPlan& plan) {
    // WGSL has no include, so the blend functions are joined to the shader text to form one
    // module. The static string is built on the first call and shared by later ones.
    static const std::string source = std::string(shaders::inner_style) + std::string(shaders::design_blend);
    const auto [softening, offset] = read_shape(params, run.context.scale);
    InnerStyleParams block = read_params(params);
    // The shader gets the same offset as soften_silhouette, because the final pass has to know how
    // far the softened silhouette was shifted.
    block.offset = {float(offset.x), float(offset.y)};
    const PassImage soft = TRY(soften_silhouette(run, input, softening, plan.output, offset));
    return record_effect_pass(run, plan.output,
                              {.shader = "inner_style",
                               .source = source,
                               .entry = "inner_style",
                               .inputs = {input, soft},
                               .params = pack(block),
                               .loop = &PassLoops::inner_style});
}

}  // namespace

const BuiltinEffect inner_shadow_effect = {"inner_shadow", plan<shadow_shape>, record<shadow_shape>};
const BuiltinEffect inner_glow_effect = {"inner_glow", plan<glow_shape>, record<glow_shape>};

}  // namespace stage
