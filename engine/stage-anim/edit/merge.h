// Two segments become one that follows both.
#pragma once

#include "stage-core/value/key.h"

namespace stage {

struct MergedInterp {
    Interp interp;
    bool exact = false;  // the segments were the halves of this very curve
};
// `before`, `removed` and `after` follow each other; the segments meet in `removed`.
MergedInterp merge_segments(ValueKind kind, const Key& before, const Key& removed, const Key& after);

// The curves that a split could have cut into these two halves, which meet in a[3] = b[0].
struct Cubic {
    Point p[4];
};
std::vector<Cubic> merge_cubics(const Cubic& a, const Cubic& b);

}  // namespace stage
