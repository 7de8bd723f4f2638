// Random pairs that change smoothly with a phase. They need no tables, since each can be computed from its
// number alone.
#pragma once

#include <cstdint>

#include "curve/affine.h"

namespace stage {

// Both numbers are between -1 and 1. The same key and phase always give the same pair.
Point noise_pair(uint64_t key, double phase);

}  // namespace stage
