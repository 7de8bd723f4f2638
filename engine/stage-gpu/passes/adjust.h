// Adjustment layers change the picture below them wherever they cover it.
#pragma once

#include "stage-gpu/canvas/compositor.h"

namespace stage {

// Blends from `original` to `processed` by the alpha of `layer` times the opacity.
Result<Picture, GpuResourceError> run_adjustment_pass(const Compositor& compositor, const Picture& original,
                                                      const Picture& processed, const Picture& layer,
                                                      float opacity);

}  // namespace stage
