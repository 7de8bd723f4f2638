// Checks that the numbers in a channel's keys, and in the handles that follow from them, are small enough for
// the engine.
#pragma once

#include "stage-anim/error.h"

namespace stage {

// The error is an OutOfLimit. Times and values that aren't finite are reported by check_key_interps instead.
Result<void, AnimError> check_key_value_limits(std::span<const Key> keys);

// Runs both checks that a channel must pass before it is sampled or edited.
Result<void, AnimError> check_channel_keys(std::span<const Key> keys, ValueKind kind);

}  // namespace stage
