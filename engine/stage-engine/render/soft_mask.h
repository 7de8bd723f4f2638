// Draws the soft edges of masks on the processor.
#pragma once

#include "stage-engine/render/kept.h"

namespace stage {

// Only the alpha of the painted `mask` is used. It lies on a picture of this size. The result is in the
// working format, and the feathers work as in feather_mask.
DrawnLayer soften_mask(StageGpu& gpu, const DrawnLayer& mask, FrameSize size, double feather_x,
                       double feather_y, PixelRepresentation working);

}  // namespace stage
