/*
 * Turns a surface filter into recorded GPU passes and then draws them. `run_surface_filter` checks
 * the runtime and textures, numbers the given pictures and lets the filter's type choose a
 * `record_filter` overload. Inverting takes one pass, while glass blurs the backdrop if asked to,
 * builds a distance field and combines both with the input. Each overload checks its settings
 * before it records, so an invalid filter fails before anything is drawn.
 */
#include "stage-fx/shared/surface.h"

#include <algorithm>
#include <bit>
#include <cmath>

#include "base/match.h"
#include "stage-fx/run.h"
#include "stage-fx/shaders/surface_optics.wgsl.h"
#include "stage-fx/shared/blur.h"

namespace stage {
namespace {

// All entries share this layout, but the slots differ: `optical` starts with the strength for
// inverting, with step and gain for the field, and with the depth for glass.
struct Params {
    Vec4 optical, light;
};

Result<PassImage, EffectError> optics_pass(PassContext& run, const PixelRect& target, std::string_view entry,
                                           std::vector<PassImage> inputs, const Params& params) {
    return record_effect_pass(run, target,
                              {.shader = "surface_optics",
                               .source = shaders::surface_optics,
                               .entry = entry,
                               .inputs = std::move(inputs),
                               .params = pack(params)});
}

// Also false for NaN.
bool within(double value, double min, double max) {
    return value >= min && value <= max;
}

bool is_valid(const GlassFilter& glass) {
    // Each setting goes through `within`, so a NaN in one of them makes the filter invalid.
    return within(glass.radius, 0, 3000) && within(glass.depth, 0.001f, 8192) &&
           within(glass.refraction, 0, 1) && within(glass.dispersion, 0, 1) &&
           within(glass.light[0], -1, 1) && within(glass.light[1], -1, 1) && within(glass.intensity, 0, 1) &&
           within(glass.splay, 0, 1) && within(glass.gain, 1, 1000);
}

Result<PassImage, EffectError> record_filter(PassContext& run, const PassImage& input,
                                             const InvertFilter& invert) {
    if (!within(invert.strength, 0, 1)) return fail(EffectError::Invalid{"반전 강도 오류"});
    return optics_pass(run, input.rect, "invert_color", {input}, {{invert.strength}, {}});
}

Result<PassImage, EffectError> record_filter(PassContext& run, const PassImage& input,
                                             const GlassFilter& glass) {
    // `run.backdrop` is read without a test, so it must be set before this call.
    if (!is_valid(glass) || run.backdrop->rect != input.rect)
        return fail(EffectError::Invalid{"글래스 표본 범위 오류"});
    PassImage behind = *run.backdrop;
    if (glass.radius > 0)
        behind = TRY(blur_region(run, behind, input.rect, BlurKernel::Tent, EdgeRule::Mirror, glass.radius,
                                 glass.radius));
    const PassImage field = TRY(build_glass_distance_field(run, input, glass.depth, glass.gain));
    return optics_pass(run, input.rect, "glass", {input, behind, field},
                       {{glass.depth, glass.refraction, glass.dispersion, glass.gain},
                        {glass.light[0], glass.light[1], glass.intensity, glass.splay}});
}

}  // namespace

bool wants_backdrop(const SurfaceFilter& filter) {
    return std::holds_alternative<GlassFilter>(filter);
}

// Works by jump flooding: after the seeds, the step halves from pass to pass, so their number
// grows only with the logarithm of the reach. For a reach of 10 in a layer of 100×40, `texels` is
// 12, which rounds up to 16 and gives steps of 8, 4, 2, 1 and a last 1.
Result<PassImage, EffectError> build_glass_distance_field(PassContext& run, const PassImage& input,
                                                          float reach, float gain) {
    const auto pass = [&](std::string_view entry, const PassImage& from, uint32_t step) {
        return optics_pass(run, input.rect, entry, {from}, {{float(step), gain}, {}});
    };
    const uint32_t side = std::max(input.rect.width, input.rect.height);
    // The limit applies before the cast, so that a huge reach can't overflow. No offset along an
    // axis within the layer exceeds its longer side.
    const auto texels = uint32_t(std::min(double(side), std::ceil(std::max(double(reach), 0.0)) + 2));
    PassImage field = TRY(pass("seed", input, 0));
    for (uint32_t step = std::bit_ceil(texels) / 2; step > 0; step /= 2)
        field = TRY(pass("propagate", field, step));
    // Repeating step 1 corrects some of the wrong neighbours that jump flooding leaves. If
    // `texels` is 1, the loop is empty and this is the only propagation.
    return pass("propagate", field, 1);
}

Result<EffectTexture, EffectError> run_surface_filter(EffectRuntime& runtime, const SurfaceFilter& filter,
                                                      const EffectTexture& input,
                                                      const std::optional<EffectTexture>& backdrop,
                                                      const EffectContext& context) {
    TRY(check_effect_run(runtime, context));
    TRY(check_effect_texture(input, "필터 입력"));
    PassContext run{
        .context = context, .node = "surface-filter", .max_side = runtime.gpu->limits.maxTextureDimension2D};
    std::vector<EffectTexture> given = {input};
    if (wants_backdrop(filter)) {
        if (!backdrop) return fail(EffectError::Invalid{"글래스 배경 누락"});
        TRY(check_effect_texture(*backdrop, "글래스 배경"));
        // The 1 is the backdrop's position in `given`, so it must be pushed right after the input.
        run.backdrop = PassImage{1, backdrop->rect()};
        given.push_back(*backdrop);
    }
    run.given = uint32_t(given.size());
    const PassImage image = {0, input.rect()};
    const PassImage result = TRY(match(filter, [&](const auto& f) { return record_filter(run, image, f); }));
    return draw_passes(runtime, run, given, result);
}

}  // namespace stage
