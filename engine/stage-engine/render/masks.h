// The path masks of a layer, read from its parts.
#pragma once

#include "stage-engine/error.h"
#include "stage-engine/scene/node.h"

namespace stage {

constexpr double max_mask_texels = 512;  // of a feather or an expansion

// Without the disabled parts. The first that can't be used is the error.
Result<std::vector<PathMask>, EngineError> read_mask_part(const MaskSet& masks);

}  // namespace stage
