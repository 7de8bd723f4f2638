// The parameters that blurring effects have in common.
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

// Read from the choice "kernel".
BlurKernel read_kernel(const EffectParams& params);
// The kernel's size for a radius in texels. For a Gaussian, the radius is three standard deviations.
double blur_size(BlurKernel kernel, double radius);
// Read from the flag "repeat_edge" or the choice "edge".
EdgeRule read_repeat_edge(const EffectParams& params);
EdgeRule read_edge(const EffectParams& params);
// Returns the size for both directions, or for only one of them.
Point along_dimensions(std::string_view dimensions, double size);

// The farthest that the blur reads around its target.
double blur_reads_around(const BlurSettings& blur);
// The picture grows by the reach of the blur, unless its edge is repeated.
Result<EffectPlan, EffectError> plan_blur(const PixelRect& input, const BlurSettings& blur);
Result<PassImage, EffectError> record_blur(PassContext& run, const PassImage& input, const PixelRect& target,
                                           const BlurSettings& blur);

}  // namespace stage
