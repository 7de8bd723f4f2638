// Reads the path masks of a layer from its parts.
#pragma once

#include "stage-engine/error.h"
#include "stage-engine/scene/node.h"
#include "stage-kinds/masks.h"

namespace stage {

// Skips disabled parts. Fails at the first one that can't be used.
Result<std::vector<PathMask>, EngineError> read_mask_part(const MaskSet& masks);
// The same masks for a picture whose upper left corner is at this point, with texels of this size.
MaskSet masks_of_part(MaskSet masks, Point corner, Point texel);
// How far from a pixel the masks may look to decide how much of it stays.
Result<int64_t, EngineError> reach_of_masks(const MaskSet& masks);

}  // namespace stage
