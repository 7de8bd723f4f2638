// Corners as curves.
#pragma once

#include <functional>
#include <numbers>

#include "curve/segment.h"
#include "stage-shape/ops/path_op.h"

namespace stage {

// A corner whose circle is eased into by a curve on each side.
struct CornerSmoothing {
    double extent = 0;                  // from the corner to where it begins on each edge
    double a = 0, b = 0, c = 0, d = 0;  // place the control points of the two easing curves
    double radius = 0;                  // of the circle in the middle
    double smoothing = 0;               // the part of the turn that the easing curves take, 0 to 1
};
// For a corner that turns by `turn` radians and may take up `room` on each edge.
CornerSmoothing corner_smoothing_params(double radius, double smoothing, double room,
                                        double turn = std::numbers::pi / 2);

struct Corner {
    Point at;
    Point in, out;  // unit directions of the path before and after it
    double turn;    // between them, in radians
};
// Up to three cubics, from `extent` before the corner to `extent` behind it.
std::vector<PathSegment> smooth_corner_curves(const CornerSmoothing& smoothing, const Corner& corner);

// A line, or a curve that runs along its chord and not beyond it.
bool corner_is_straight(const PathSegment& segment);

// 0 for a vector without length.
Point unit_vector(Point p);

// Appends the subpath with its corners cut by short arcs, where the path has no handles. `radius_of` gets the
// corner's number in the subpath.
void cut_corners(PathView subpath, const std::function<double(size_t)>& radius_of, Path& out);

Result<void, ShapeError> round_corners_alternating(Geometry& geometry, double outer, double inner);
Result<void, ShapeError> round_path_corners(Geometry& geometry, std::span<const VertexRadius> vertices,
                                            bool figma, double radius, double smoothing);

}  // namespace stage
