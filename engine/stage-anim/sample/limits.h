// Whether the numbers of a channel's keys, and the handles that they imply, stay within what the engine
// computes with.
#pragma once

#include "stage-anim/error.h"

namespace stage {

// The error is an OutOfLimit. Times and values that aren't finite are left to check_key_interps.
Result<void, AnimError> check_key_value_limits(std::span<const Key> keys);

// Both checks that a channel passes before it is sampled or edited.
Result<void, AnimError> check_channel_keys(std::span<const Key> keys, ValueKind kind);

}  // namespace stage
