// The kinds of shape parts and their properties.
#pragma once

#include "stage-core/part/node.h"

namespace stage {

const std::vector<PartKindDef>& build_shape_part_kinds();

}  // namespace stage
