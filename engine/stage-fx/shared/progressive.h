// A blur that increases along a line.
#pragma once

#include <algorithm>

#include "stage-fx/shared/blur.h"

namespace stage {

// Goes from one size at `start` to another at `end`, on the layer's grid, and stays the same beyond them.
struct BlurRamp {
    Point start, end;
    double start_size = 0, end_size = 0;

    double top() const { return std::max({start_size, end_size, 0.0}); }
};

// Mixes blurs of fixed sizes, each of which is drawn only where it is needed.
Result<PassImage, EffectError> progressive_blur_levels(PassContext& run, const PassImage& source,
                                                       const PixelRect& target, BlurKernel kernel,
                                                       const BlurRamp& ramp, EdgeRule edge);

// 0, 1, √2, 2 and so on, up to `top`.
std::vector<double> blur_level_sizes(double top);

}  // namespace stage
