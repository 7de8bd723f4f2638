// Splits a segment between two keys into two that draw the same curve.
#pragma once

#include "stage-core/value/key.h"
#include "stage-core/value/prop_def.h"

namespace stage {

// True for interpolations of numbers that have a handle at each end.
bool has_handles(const Interp& interp);
// The handles over a segment from a to b: dv1 is relative to a, dv2 to b.
interp::ValueCurve value_curve_handles(const Interp& interp, double a, double b);

struct SplitResult {
    PropValue value;  // for the new key
    Interp left, right;
    bool exact;  // both halves together give the old curve
    Tangent tangent;
};
// u is the fraction of the segment's time. If a definition is given, the new value is kept within its range.
SplitResult split_segment(const Key& first, const Key& second, const PropDef* def, double u);

}  // namespace stage
