// Turns corners into curves.
#pragma once

#include <functional>
#include <numbers>

#include "curve/segment.h"
#include "stage-shape/ops/path_op.h"

namespace stage {

// A rounded corner in which a curve on each side leads smoothly into the circle.
struct CornerSmoothing {
    double extent = 0;                  // from the corner to where it begins on each edge
    double a = 0, b = 0, c = 0, d = 0;  // positions of the control points of these two curves
    double radius = 0;                  // of the circle in the middle
    double smoothing = 0;               // how much of the turn these two curves take, from 0 to 1
};
// For a corner that turns by `turn` radians and may use up to `room` of each edge.
CornerSmoothing corner_smoothing_params(double radius, double smoothing, double room,
                                        double turn = std::numbers::pi / 2);

struct Corner {
    Point at;
    Point in, out;  // unit directions of the path before and after it
    double turn;    // between them, in radians
};
// Returns up to three cubics, from `extent` before the corner to `extent` after it.
std::vector<PathSegment> smooth_corner_curves(const CornerSmoothing& smoothing, const Corner& corner);

// True for a line, and for a curve that stays on its chord.
bool corner_is_straight(const PathSegment& segment);

// Returns 0 for a vector without length.
Point unit_vector(Point p);

// Appends the subpath with its corners cut off by short arcs, except where the path has handles. `radius_of`
// is called with the corner's index in the subpath.
void cut_corners(PathView subpath, const std::function<double(size_t)>& radius_of, Path& out);

Result<void, ShapeError> round_corners_alternating(Geometry& geometry, double outer, double inner);
Result<void, ShapeError> round_path_corners(Geometry& geometry, std::span<const VertexRadius> vertices,
                                            bool figma, double radius, double smoothing);

}  // namespace stage
