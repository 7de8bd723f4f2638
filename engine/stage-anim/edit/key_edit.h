// Keys that come and go without changing the animation, as far as interpolations allow.
#pragma once

#include "stage-anim/edit/curve_change.h"
#include "stage-core/value/prop_def.h"

namespace stage {

struct KeyEditResult {
    std::vector<Key> keys;
    CurveOutcome outcome = CurveOutcome::Unmeasured;
    double max_error = 0;  // of a Changed curve; may be infinite
};

// The time lies strictly between two keys. The new key gets the curve's value there.
Result<KeyEditResult, AnimError> insert_key_on_curve(std::span<const Key> keys, const PropDef& def,
                                                     double time);

// A key between two others leaves one segment in place of its two. At either end the key just goes.
Result<KeyEditResult, AnimError> remove_key_on_curve(std::span<const Key> keys, ValueKind kind, size_t index);

}  // namespace stage
