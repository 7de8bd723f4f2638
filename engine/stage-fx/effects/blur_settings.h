// What the parameters of blurring effects have in common.
#pragma once

#include "stage-fx/shared/blur.h"

namespace stage {

// Sizes are those of the kernel in texels.
struct BlurSettings {
    BlurKernel kernel = BlurKernel::Gaussian;
    EdgeRule edge = EdgeRule::Transparent;
    double x = 0, y = 0;

    bool blurs() const { return x > 0 || y > 0; }
};

// By the choice "kernel".
BlurKernel read_kernel(const EffectParams& params);
// The size that belongs to a radius in texels: a Gaussian's is three deviations.
double blur_size(BlurKernel kernel, double radius);
// By the flag "repeat_edge", or by the choice "edge".
EdgeRule read_repeat_edge(const EffectParams& params);
EdgeRule read_edge(const EffectParams& params);
// The size in both directions, or in one of them.
Point along_dimensions(std::string_view dimensions, double size);

// How far around its target the blur reads at most.
double blur_reads_around(const BlurSettings& blur);
// The picture grows as far as the blur reaches, unless its edge goes on.
Result<EffectPlan, EffectError> plan_blur(const PixelRect& input, const BlurSettings& blur);
Result<PassImage, EffectError> record_blur(PassContext& run, const PassImage& input, const PixelRect& target,
                                           const BlurSettings& blur);

}  // namespace stage
