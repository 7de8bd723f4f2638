// The kinds of simulation parts and their properties.
#pragma once

#include "stage-core/part/node.h"

namespace stage {

constexpr uint32_t max_grid_side = 4096;  // particles in a row, as many as a large picture has pixels

const std::vector<PartKindDef>& build_sim_part_kinds();

}  // namespace stage
