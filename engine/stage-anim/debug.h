// This library's errors as logs and cause chains show them.
#pragma once

#include "stage-anim/error.h"

namespace stage {

std::string debug_motion_error(const MotionError& error, bool pretty);
std::string debug_anim_error(const AnimError& error, bool pretty);

// The error that a cause chain shows after this one, or nullptr.
const KeyError* anim_error_cause(const AnimError& error);

}  // namespace stage
