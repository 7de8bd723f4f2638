// The soft edges of masks, drawn by the processor.
#pragma once

#include "stage-engine/render/kept.h"

namespace stage {

// `mask`: painted, only its alpha counts, and it lies on a picture of this size. The result is in the working
// format. The feathers are those of feather_mask.
DrawnLayer soften_mask(StageGpu& gpu, const DrawnLayer& mask, FrameSize size, double feather_x,
                       double feather_y, PixelRepresentation working);

}  // namespace stage
