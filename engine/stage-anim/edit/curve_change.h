// How an edit of keys changed the curve and the tangents next to it.
#pragma once

#include "stage-anim/error.h"

namespace stage {

// A tangent mode says how the handles on both sides of a key are related. This reduces the mode to what is
// still true of them.
void demote_key_tangent(std::span<Key> keys, size_t index);

// Fails unless the values reached by the handles of segments begin … end - 1 are finite.
Result<void, AnimError> check_handle_values(std::span<const Key> keys, size_t begin, size_t end);

// Returns 0 for equal values, and infinity for different ones between which there is no distance.
double prop_value_distance(const PropValue& a, const PropValue& b);
// The largest distance between the curves over the time of the old keys. If `strict`, skips the moments just
// before a key, when its value applies already.
Result<double, AnimError> curve_deviation(std::span<const Key> old_keys, std::span<const Key> new_keys,
                                          bool strict);

enum class CurveOutcome : uint8_t { Kept, Changed, Unmeasured };

struct CurveChange {
    CurveOutcome outcome = CurveOutcome::Unmeasured;
    double max_error = 0;  // for Changed; may be infinite
};
// `exact` means that the edit claims to have kept the curve, which is then checked.
Result<CurveChange, AnimError> measure_curve_change(bool exact, std::span<const Key> old_keys,
                                                    std::span<const Key> new_keys);

}  // namespace stage
