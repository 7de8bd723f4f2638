// How this library's errors appear in logs and error chains.
#pragma once

#include "stage-anim/error.h"

namespace stage {

std::string debug_motion_error(const MotionError& error, bool pretty);
std::string debug_anim_error(const AnimError& error, bool pretty);

// The next error in the chain, or nullptr.
const KeyError* anim_error_cause(const AnimError& error);

}  // namespace stage
