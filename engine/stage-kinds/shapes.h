// The 43 kinds of shape parts, with their properties.
#pragma once

#include "stage-core/part/node.h"

namespace stage {

const std::vector<PartKindDef>& build_shape_part_kinds();

}  // namespace stage
