// The simple figures of which sources are made. Angles are in radians, from the x axis towards the y axis,
// which is clockwise on a screen.
#pragma once

#include "stage-shape/tree.h"

namespace stage {

// One cubic stands for a quarter circle when its handles are this long, as a part of the radius.
constexpr double quarter_handle = 0.5522847498307936;

// Radii scaled so that none of a rectangle's sides is too short for its two corners.
CornerRadii fit_rect_corners(const source::Rect& rect);
// The same for smoothed corners: the largest corner chooses first.
CornerRadii resolve_rect_corner_radii(const CornerRadii& radii, double width, double height);

// All are closed and run clockwise from the top left.
void append_rect(Path& path, const source::Rect& rect);
void append_smoothed_rect(Path& path, const source::Rect& rect);
void append_ellipse(Path& path, Point centre, Point radius);

// Without rotation the first corner stands straight above the centre.
Result<void, ShapeError> build_polygon_path(Path& path, const source::Polygon& polygon);

Point ellipse_point(Point centre, Point radius, double angle);
// A subpath of its own, closed.
void append_elliptical_arc(Path& path, Point centre, Point radius, double start, double sweep);
// Eight cubics from the current point, which must lie at the start.
void append_arc_eighths(Path& path, Point centre, Point radius, double start, double sweep);

// From the vertex before, at the current point, to the next one.
void append_vertex_curve(Path& path, const PathPoint& from, const PathPoint& to);

}  // namespace stage
