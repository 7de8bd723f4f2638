#include "stage-shape/ops/points.h"

#include <numbers>

namespace stage {

void points_to_path(std::span<const Point> points, bool closed, bool smooth, Path& out) {
    const ptrdiff_t count = ptrdiff_t(points.size());
    if (count < 2) return;
    const auto at = [&](ptrdiff_t i) {
        if (closed) return points[size_t((i + count) % count)];
        return points[size_t(std::clamp<ptrdiff_t>(i, 0, count - 1))];
    };
    out.move_to(points[0]);
    if (smooth) {
        // The tangent at each point is parallel to the line between its neighbours.
        for (ptrdiff_t i = 0; i < (closed ? count : count - 1); ++i)
            out.cubic_to(at(i) + (at(i + 1) - at(i - 1)) * (1.0 / 6),
                         at(i + 1) - (at(i + 2) - at(i)) * (1.0 / 6), at(i + 1));
    } else {
        for (const Point& p : points.subspan(1)) out.line_to(p);
    }
    if (closed) out.close();
}

Point twist_point(const path_op::Twist& twist, Point p) {
    const Point way = p - twist.center;
    // At the centre, a radius of 0 gives NaN, which fmax ignores.
    const double part = std::fmax(1 - length(way) / twist.radius, 0);
    if (part == 0) return p;
    return twist.center + Affine::rotate(twist.angle * std::numbers::pi / 180 * part).turn(way);
}

}  // namespace stage
