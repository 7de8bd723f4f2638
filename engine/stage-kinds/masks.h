// The two kinds of mask parts: a path, and the points that vary its feather.
#pragma once

#include "stage-core/part/node.h"

namespace stage {

const std::vector<PartKindDef>& mask_part_kinds();

}  // namespace stage
