// Paths through points.
#pragma once

#include "stage-shape/ops/path_op.h"

namespace stage {

// Appends lines, or a smooth curve, through the points. Fewer than two give nothing.
void points_to_path(std::span<const Point> points, bool closed, bool smooth, Path& out);

// Turned by the whole angle at the centre, and by nothing from the radius on.
Point twist_point(const path_op::Twist& twist, Point p);

}  // namespace stage
