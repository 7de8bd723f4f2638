// Turns points around a centre; the farther away they are, the less they turn.
#include <algorithm>

#include "curve/flatten.h"
#include "curve/measure.h"
#include "stage-shape/ops/operators.h"
#include "stage-shape/ops/points.h"

namespace stage {

namespace {

// Long segments, small radii and strong twists need more steps.
size_t steps_for(const PathSegment& segment, const path_op::Twist& op) {
    // The size relative to the radius, times a quarter of the angle in degrees, gives the steps. A
    // segment 100 wide with a radius of 100 and an angle of 360 gets 90. Angles below 90 count as
    // 90, and the result stays between 4 and 2048.
    const Box box = bounding_box(segment);
    const double reach = std::max(box.width(), box.height()) / op.radius;
    return size_t(std::clamp(std::ceil(reach * std::max(std::abs(op.angle), 90.0) * 0.25), 4.0, 2048.0));
}

}  // namespace

Result<void, ShapeError> apply(Geometry& geometry, const path_op::Twist& op) {
    // The radius is a divisor in both steps_for() and twist_point(), so 0 is refused; the negated
    // comparison refuses NaN as well.
    if (!is_finite(op.center) || !std::isfinite(op.angle) || !(op.radius > 0) || !std::isfinite(op.radius))
        return fail("트위스트 중심, 각도 또는 반경");
    if (op.angle == 0) return {};
    std::vector<Point> points;
    return rebuild_subpaths(
        geometry, [&](const GeometryItem&, PathView subpath, Path& out) -> Result<void, ShapeError> {
            points.clear();
            Point end = subpath.points.front();
            for (const PathSegment& segment : segments(subpath)) {
                const size_t steps = steps_for(segment, op);
                if (points.size() + steps > max_flat_points) return fail("트위스트 분할 수 초과");
                // Stops short of the segment's end, which is the start of the next segment. Only
                // an open subpath needs its last end added afterwards.
                for (size_t i = 0; i < steps; ++i)
                    points.push_back(twist_point(op, evaluate(segment, double(i) / double(steps))));
                end = segment.end();
            }
            if (!subpath.closed()) points.push_back(twist_point(op, end));
            points_to_path(points, subpath.closed(), false, out);
            return {};
        });
}

}  // namespace stage
