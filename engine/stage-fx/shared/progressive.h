// A blur that grows along a line.
#pragma once

#include <algorithm>

#include "stage-fx/shared/blur.h"

namespace stage {

// From one size at `start` to another at `end`, on the layer's grid; beyond them it stays.
struct BlurRamp {
    Point start, end;
    double start_size = 0, end_size = 0;

    double top() const { return std::max({start_size, end_size, 0.0}); }
};

// Mixes blurs of fixed sizes. Each is drawn only where the ramp needs it.
Result<PassImage, EffectError> progressive_blur_levels(PassContext& run, const PassImage& source,
                                                       const PixelRect& target, BlurKernel kernel,
                                                       const BlurRamp& ramp, EdgeRule edge);

// 0, 1, √2, 2 … up to the top.
std::vector<double> blur_level_sizes(double top);

}  // namespace stage
