// Reads the path masks of a layer from its parts.
#pragma once

#include "stage-engine/error.h"
#include "stage-engine/scene/node.h"

namespace stage {

constexpr double max_mask_texels = 512;  // for a feather or an expansion

// Skips disabled parts. Fails at the first one that can't be used.
Result<std::vector<PathMask>, EngineError> read_mask_part(const MaskSet& masks);

}  // namespace stage
