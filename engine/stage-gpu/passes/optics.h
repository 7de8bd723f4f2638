// The optical finishing of a frame: glow of bright parts, lens distortion, colour fringes and grain.
#pragma once

#include "stage-core/optics.h"
#include "stage-gpu/canvas/compositor.h"

namespace stage {

// The picture itself where no setting asks for anything. Values beyond their range are clamped.
Result<Picture, GpuResourceError> apply_optics(const Compositor& compositor, const Picture& picture,
                                               const OpticsSettings& settings, uint64_t frame,
                                               bool final_quality);

}  // namespace stage
