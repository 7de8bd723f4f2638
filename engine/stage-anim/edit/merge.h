// Joins two segments into one that follows both.
#pragma once

#include "stage-core/value/key.h"

namespace stage {

struct MergedInterp {
    Interp interp;
    bool exact = false;  // the segments were halves of exactly this curve
};
// The three keys follow each other, so the segments meet at `removed`.
MergedInterp merge_segments(ValueKind kind, const Key& before, const Key& removed, const Key& after);

// Returns the curves that could have been split into these two halves, which meet at a[3] = b[0].
struct Cubic {
    Point p[4];
};
std::vector<Cubic> merge_cubics(const Cubic& a, const Cubic& b);

}  // namespace stage
