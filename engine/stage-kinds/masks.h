// The two kinds of mask parts: paths, and points that vary a path's feather.
#pragma once

#include "stage-core/part/node.h"

namespace stage {

const std::vector<PartKindDef>& mask_part_kinds();

}  // namespace stage
