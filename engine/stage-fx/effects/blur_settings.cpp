/*
 * Turns the text and number parameters of blurring effects into kernel sizes and edge rules, and
 * plans and records a plain blur from them. Unknown choices fall back to a Gaussian, a transparent
 * edge and both directions.
 */
#include "stage-fx/effects/blur_settings.h"

#include <algorithm>

namespace stage {

BlurKernel read_kernel(const EffectParams& params) {
    return params.text("kernel") == "triangle" ? BlurKernel::Tent : BlurKernel::Gaussian;
}

double blur_size(BlurKernel kernel, double radius) {
    // A radius of 30 gives a Gaussian size of 10, but stays 30 for the triangle.
    return kernel == BlurKernel::Tent ? radius : radius / 3;
}

EdgeRule read_repeat_edge(const EffectParams& params) {
    return params.flag("repeat_edge") ? EdgeRule::Clamp : EdgeRule::Transparent;
}

EdgeRule read_edge(const EffectParams& params) {
    const std::string_view edge = params.text("edge");
    return edge == "clamp" ? EdgeRule::Clamp : edge == "mirror" ? EdgeRule::Mirror : EdgeRule::Transparent;
}

Point along_dimensions(std::string_view dimensions, double size) {
    // A size of 0 turns the blur off in that direction.
    return {dimensions == "vertical" ? 0 : size, dimensions == "horizontal" ? 0 : size};
}

double blur_reads_around(const BlurSettings& blur) {
    // A plan has one distance for both directions, so it must be the larger.
    return std::max(blur_reads_around(blur.kernel, blur.x), blur_reads_around(blur.kernel, blur.y));
}

Result<EffectPlan, EffectError> plan_blur(const PixelRect& input, const BlurSettings& blur) {
    const double reads = blur_reads_around(blur);
    // Only a transparent edge lets the blur spread outwards. Clamped and mirrored edges keep the
    // input's rectangle.
    if (blur.edge != EdgeRule::Transparent) return EffectPlan{.output = input, .reads = reads};
    return EffectPlan{.output = TRY(grow(input, blur_reach(blur.kernel, blur.x),
                                         blur_reach(blur.kernel, blur.y), "결과 사각형이 너무 크다")),
                      .reads = reads};
}

Result<PassImage, EffectError> record_blur(PassContext& run, const PassImage& input, const PixelRect& target,
                                           const BlurSettings& blur) {
    return blur_region(run, input, target, blur.kernel, blur.edge, blur.x, blur.y);
}

}  // namespace stage
