// Stretches shapes between guides.
#pragma once

#include <span>

#include "stage-shape/ops/path_op.h"

namespace stage {

// Areas between two guides are scaled; everything outside is only moved. The guides' sources must be
// ascending.
double map_through_guides(double value, std::span<const SliceGuide> guides);

// There may be up to 4096, all finite, with ascending sources and targets that never go back.
bool are_guides_valid(std::span<const SliceGuide> guides);

}  // namespace stage
