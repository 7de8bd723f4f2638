// The kinds of shape parts and their properties.
#pragma once

#include "stage-core/part/node.h"

namespace stage {

// The most corners, copies or ridges that one part makes, so that a value that was typed by mistake doesn't
// stop the film.
constexpr uint32_t max_shape_pieces = 4096;
constexpr uint32_t max_expression_samples = 65536;

const std::vector<PartKindDef>& build_shape_part_kinds();

}  // namespace stage
