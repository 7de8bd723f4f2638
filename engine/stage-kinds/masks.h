// The two kinds of mask parts: paths, and points that vary a path's feather.
#pragma once

#include "stage-core/part/node.h"

namespace stage {

// Pixels that a feather or an expansion reaches. So much around each part of a picture is drawn along with
// it.
constexpr double max_mask_reach = 512;

const std::vector<PartKindDef>& mask_part_kinds();

}  // namespace stage
