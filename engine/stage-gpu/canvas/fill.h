// Fills a whole picture with a colour or a gradient.
#pragma once

#include "curve/affine.h"
#include "stage-core/value/value.h"
#include "stage-gpu/canvas/compositor.h"

namespace stage {

struct FillStop {
    Rgba color;
    float offset = 0;
};
struct SolidFill {
    Rgba color;
};
struct LinearFill {
    float x0 = 0, y0 = 0, x1 = 0, y1 = 0;
    std::vector<FillStop> stops;
};
struct RadialFill {
    float radius = 0, x = 0, y = 0;
    std::vector<FillStop> stops;
};
using FillDescription = std::variant<SolidFill, LinearFill, RadialFill>;

// With `light`, gradients are mixed in linear light.
Result<Picture, GpuResourceError> render_fill(const Compositor& compositor, uint32_t width, uint32_t height,
                                              const FillDescription& description, bool light);

}  // namespace stage
