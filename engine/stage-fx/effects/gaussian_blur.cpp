#include "stage-fx/blur.h"
#include "stage-fx/effects/effects.h"

namespace stage {
namespace {

struct Settings {
    BlurKernel kernel;
    EdgeRule edge;
    double x, y;  // sizes of the blur in texels
};

Settings read_settings(const EffectParams& params, const EffectContext& context) {
    const bool tent = params.text("kernel") == "triangle";
    const double radius = params.number("blurriness") * context.scale;
    const double size = tent ? radius : radius / 3;
    const std::string_view dimensions = params.text("dimensions");
    return {.kernel = tent ? BlurKernel::Tent : BlurKernel::Gaussian,
            .edge = params.flag("repeat_edge") ? EdgeRule::Clamp : EdgeRule::Transparent,
            .x = dimensions == "vertical" ? 0 : size,
            .y = dimensions == "horizontal" ? 0 : size};
}

Result<EffectPlan, EffectError> plan(const EffectParams& params, const PixelRect& input,
                                     const EffectContext& context) {
    const Settings blur = read_settings(params, context);
    if (blur.x <= 0 && blur.y <= 0) return EffectPlan{.output = input, .pass_through = true};
    if (blur.edge == EdgeRule::Clamp) return EffectPlan{.output = input};
    return EffectPlan{.output = TRY(grow(input, blur_reach(blur.kernel, blur.x),
                                         blur_reach(blur.kernel, blur.y), "결과 사각형이 너무 크다"))};
}

Result<PassImage, EffectError> record(PassContext& run, const PassImage& input, const EffectParams& params,
                                      const EffectPlan& plan) {
    const Settings blur = read_settings(params, run.context);
    return blur_region(run, input, plan.output, blur.kernel, blur.edge, blur.x, blur.y);
}

}  // namespace

const BuiltinEffect gaussian_blur_effect = {"gaussian_blur", plan, record};

}  // namespace stage
