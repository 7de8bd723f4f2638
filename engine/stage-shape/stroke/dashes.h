// Computes where the dashes of a subpath are.
#pragma once

#include "stage-shape/ops/subpath_walk.h"
#include "stage-shape/tree.h"

namespace stage {

// Lengths are measured from the start of the subpath. On a closed subpath, a stretch may cross the start:
// then `to` is greater than the length of the subpath.
struct Stretch {
    double from = 0, to = 0;
};

// The corners of a subpath. A whole number of dash periods is fitted between each two of them. A rectangle
// always has four, however much they are rounded.
std::vector<double> find_dash_anchors(const MeasuredSubpath& subpath, const PathSource* single_source);

// Returns the dashes in order. Without anchors, the pattern simply repeats from the start. `total` counts the
// dashes of a whole draw list.
Result<std::vector<Stretch>, ShapeError> lay_dashes(const StrokeStyle& style, double length, bool closed,
                                                    std::span<const double> anchors, uint64_t& total);

}  // namespace stage
