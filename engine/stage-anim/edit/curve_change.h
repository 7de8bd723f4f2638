// What an edit of keys did to the curve, and to the tangents beside it.
#pragma once

#include "stage-anim/error.h"

namespace stage {

// A tangent mode promises how the handles on both sides of a key lie. It falls to what they still keep.
void demote_key_tangent(std::span<Key> keys, size_t index);

// The values to which the handles of segments begin … end - 1 reach must be finite.
Result<void, AnimError> check_handle_values(std::span<const Key> keys, size_t begin, size_t end);

// 0 for equal values, infinite for different ones that have no distance.
double prop_value_distance(const PropValue& a, const PropValue& b);
// The largest distance over the time of the old keys. Strict: without the moments just before a key, which
// already show its value.
Result<double, AnimError> curve_deviation(std::span<const Key> old_keys, std::span<const Key> new_keys,
                                          bool strict);

enum class CurveOutcome : uint8_t { Kept, Changed, Unmeasured };

struct CurveChange {
    CurveOutcome outcome = CurveOutcome::Unmeasured;
    double max_error = 0;  // of Changed; may be infinite
};
// `exact`: the edit claims that it kept the curve. The claim is tested.
Result<CurveChange, AnimError> measure_curve_change(bool exact, std::span<const Key> old_keys,
                                                    std::span<const Key> new_keys);

}  // namespace stage
