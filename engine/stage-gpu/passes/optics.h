// Optical effects for a finished frame: glowing highlights, lens distortion, chromatic aberration and grain.
#pragma once

#include "stage-core/optics.h"
#include "stage-gpu/canvas/compositor.h"

namespace stage {

// Returns the same picture if all effects are off. Values out of range are clamped.
Result<Picture, GpuResourceError> apply_optics(const Compositor& compositor, const Picture& picture,
                                               const OpticsSettings& settings, uint64_t frame,
                                               bool final_quality);

}  // namespace stage
