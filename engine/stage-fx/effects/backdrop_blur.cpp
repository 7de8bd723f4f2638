/*
 * Blurs the picture behind a layer and combines it with the layer in a final pass. `plan` decides
 * how much of the backdrop is needed, and `record` blurs that part over the planned output, evenly
 * or along a ramp. Both read the same settings, so the area requested fits the blur that is later
 * recorded. The backdrop must be present in the PassContext when `record` runs.
 */
#include "stage-fx/effects/blur_settings.h"
#include "stage-fx/effects/effects.h"
#include "stage-fx/shaders/backdrop_blur.wgsl.h"
#include "stage-fx/shared/progressive.h"

namespace stage {
namespace {

struct Settings {
    BlurKernel kernel;
    EdgeRule edge;
    BlurRamp ramp;  // the same size everywhere unless it is progressive
};

Settings read_settings(const EffectParams& params, const EffectContext& context) {
    const BlurKernel kernel = read_kernel(params);
    const auto length = [&](std::string_view name) { return params.number(name) * context.scale; };
    // For example, a blurriness of 30 at scale 2 is a radius of 60 texels, which for a Gaussian
    // gives a size of 20. In a progressive blur this is the size at the end of the ramp.
    const double size = blur_size(kernel, length("blurriness"));
    BlurRamp ramp = {.start = {}, .end = {}, .start_size = size, .end_size = size};
    if (params.flag("progressive"))
        ramp = {.start = {length("start_x"), length("start_y")},
                .end = {length("end_x"), length("end_y")},
                .start_size = blur_size(kernel, length("start_blurriness")),
                .end_size = size};
    return {kernel, read_edge(params), ramp};
}

bool stays_in_layer(const EffectParams& params) {
    return params.text("region") == "layer";
}

Result<EffectPlan, EffectError> plan(const EffectParams& params, const PixelRect& input,
                                     const EffectContext& context) {
    // With "under", a full tint still leaves work to do, so only the other modes are skipped.
    if (params.number("tint") >= 1 && params.text("composite") != "under")
        return EffectPlan{.output = input, .pass_through = true};
    // `reads` stays empty because the layer's own borders decide where the backdrop ends. Cutting
    // the input off would move them.
    if (stays_in_layer(params)) return EffectPlan{.output = input, .backdrop = input};
    const Settings blur = read_settings(params, context);
    const double reach = blur_reach(blur.kernel, blur.ramp.top());
    // Only the visible part needs a backdrop, but the blur also reads around it, so the part is
    // cut first and then grown. The layer itself is read without any margin.
    const PixelRect seen = context.region ? irect_intersection(input, *context.region) : input;
    return EffectPlan{
        .output = input, .backdrop = TRY(grow(seen, reach, reach, "뒤 그림 사각형이 너무 크다")), .reads = 0};
}

Result<PassImage, EffectError> record(PassContext& run, const PassImage& input, const EffectParams& params,
                                      const EffectPlan& plan) {
    const auto [kernel, edge, ramp] = read_settings(params, run.context);
    PassImage behind = *run.backdrop;
    // In this case the backdrop ends at the layer's own borders, whichever part of it is visible.
    if (stays_in_layer(params)) behind = TRY(pad_region(run, behind, input.rect, EdgeRule::Clamp));
    // Without the flag both ends of the ramp have the same size, so a single even blur is enough.
    behind = TRY(params.flag("progressive")
                     ? progressive_blur_levels(run, behind, plan.output, kernel, ramp, edge)
                     : blur_region(run, behind, plan.output, kernel, edge, ramp.end_size, ramp.end_size));
    const BackdropBlurParams block = {float(params.number("tint")), params.text("composite") == "under",
                                      float(params.number("silhouette_gain"))};
    return record_effect_pass(run, plan.output,
                              {.shader = "backdrop_blur",
                               .source = shaders::backdrop_blur,
                               .entry = "backdrop_blur",
                               .inputs = {input, behind},
                               .params = pack(block),
                               .loop = &PassLoops::backdrop_blur});
}

}  // namespace

const BuiltinEffect backdrop_blur_effect = {"backdrop_blur", plan, record};

}  // namespace stage
