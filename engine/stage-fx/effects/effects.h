// The effects of the catalogue, one source file each.
#pragma once

#include "stage-fx/effect.h"

namespace stage {

extern const BuiltinEffect gaussian_blur_effect;

}  // namespace stage
