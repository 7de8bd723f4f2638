// One segment between two keys becomes two that draw the same curve.
#pragma once

#include "stage-core/value/key.h"
#include "stage-core/value/prop_def.h"

namespace stage {

// The interpolations of numbers that pull the curve by a handle at each end.
bool has_handles(const Interp& interp);
// The handles over a segment from a to b: dv1 counts from a, dv2 from b.
interp::ValueCurve value_curve_handles(const Interp& interp, double a, double b);

struct SplitResult {
    PropValue value;  // of the new key
    Interp left, right;
    bool exact;  // both halves together are the old curve
    Tangent tangent;
};
// u is the fraction of the segment's time. With a definition, the new value is kept within its range.
SplitResult split_segment(const Key& first, const Key& second, const PropDef* def, double u);

}  // namespace stage
