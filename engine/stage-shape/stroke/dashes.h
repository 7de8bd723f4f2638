// Where the dashes of a subpath lie.
#pragma once

#include "stage-shape/ops/subpath_walk.h"
#include "stage-shape/tree.h"

namespace stage {

// Lengths from the subpath's start. On a closed subpath a stretch may run over the start: then `to` lies
// beyond the subpath's length.
struct Stretch {
    double from = 0, to = 0;
};

// The places along a subpath between which a whole number of dash periods is fitted: its corners. A rectangle
// keeps its four corners, however they are rounded.
std::vector<double> find_dash_anchors(const MeasuredSubpath& subpath, const PathSource* single_source);

// The dashes in order. Without anchors the pattern simply runs on from the start. `total` counts the dashes
// of a whole draw list.
Result<std::vector<Stretch>, ShapeError> lay_dashes(const StrokeStyle& style, double length, bool closed,
                                                    std::span<const double> anchors, uint64_t& total);

}  // namespace stage
