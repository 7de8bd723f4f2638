// The optical finishing of a frame: glow of bright parts, lens distortion, colour fringes and grain.
#pragma once

#include "stage-core/optics.h"
#include "stage-gpu/picture.h"

namespace stage {

// The picture itself where no setting asks for anything. Values beyond their range are clamped.
Result<Picture, GpuResourceError> apply_optics(StageGpu& gpu, const Picture& picture,
                                               const OpticsSettings& settings, uint64_t frame,
                                               bool final_quality);

}  // namespace stage
