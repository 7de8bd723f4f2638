// The simple shapes that sources consist of. Angles are in radians, from the x axis towards the y axis, which
// is clockwise on the screen.
#pragma once

#include "stage-shape/tree.h"

namespace stage {

// A cubic approximates a quarter circle if its handles have this length, relative to the radius.
constexpr double quarter_handle = 0.5522847498307936;

// Scales the radii so that every side of the rectangle is long enough for its two corners.
CornerRadii fit_rect_corners(const source::Rect& rect);
// The same for smoothed corners, where the largest corner is fitted first.
CornerRadii resolve_rect_corner_radii(const CornerRadii& radii, double width, double height);

// All shapes are closed and run clockwise from the top left.
void append_rect(Path& path, const source::Rect& rect);
void append_smoothed_rect(Path& path, const source::Rect& rect);
void append_ellipse(Path& path, Point centre, Point radius);

// Without rotation, the first corner is directly above the centre.
Result<void, ShapeError> build_polygon_path(Path& path, const source::Polygon& polygon);

Point ellipse_point(Point centre, Point radius, double angle);
// Adds a closed subpath.
void append_elliptical_arc(Path& path, Point centre, Point radius, double start, double sweep);
// Adds eight cubics. The path's current point must be at the start.
void append_arc_eighths(Path& path, Point centre, Point radius, double start, double sweep);

// Goes from the current point, which is the previous vertex, to the next one.
void append_vertex_curve(Path& path, const PathPoint& from, const PathPoint& to);

}  // namespace stage
