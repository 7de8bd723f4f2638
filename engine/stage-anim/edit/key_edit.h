// Adds and removes keys without changing the animation, as far as the interpolations allow.
#pragma once

#include "stage-anim/edit/curve_change.h"
#include "stage-core/value/prop_def.h"

namespace stage {

struct KeyEditResult {
    std::vector<Key> keys;
    CurveOutcome outcome = CurveOutcome::Unmeasured;
    double max_error = 0;  // for a Changed curve; may be infinite
};

// The time must be strictly between two keys. The new key gets the curve's value at that time.
Result<KeyEditResult, AnimError> insert_key_on_curve(std::span<const Key> keys, const PropDef& def,
                                                     double time);

// Removing a key between two others joins its two segments. The first and the last key are simply removed.
Result<KeyEditResult, AnimError> remove_key_on_curve(std::span<const Key> keys, ValueKind kind, size_t index);

}  // namespace stage
