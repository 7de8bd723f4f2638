// Draws paths through points.
#pragma once

#include "stage-shape/ops/path_op.h"

namespace stage {

// Appends lines or a smooth curve through the points. With fewer than two, nothing is added.
void points_to_path(std::span<const Point> points, bool closed, bool smooth, Path& out);

// Turns a point by the full angle at the centre, and by less the farther away it is. Beyond the radius
// nothing turns.
Point twist_point(const path_op::Twist& twist, Point p);

}  // namespace stage
