// The kinds of simulation parts and their properties.
#pragma once

#include "stage-core/part/node.h"

namespace stage {

const std::vector<PartKindDef>& build_sim_part_kinds();

}  // namespace stage
