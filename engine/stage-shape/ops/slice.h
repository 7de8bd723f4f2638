// Stretching between guides.
#pragma once

#include <span>

#include "stage-shape/ops/path_op.h"

namespace stage {

// Bands between two guides are scaled, what lies outside is only shifted. The guides' sources must rise.
double map_through_guides(double value, std::span<const SliceGuide> guides);

// At most 4096, all finite, sources rising and targets not falling.
bool are_guides_valid(std::span<const SliceGuide> guides);

}  // namespace stage
