// Random pairs that change smoothly over a phase and need no tables: any of them can be had by its number.
#pragma once

#include <cstdint>

#include "curve/affine.h"

namespace stage {

// Both numbers lie between -1 and 1. The same key and phase always give the same pair.
Point noise_pair(uint64_t key, double phase);

}  // namespace stage
