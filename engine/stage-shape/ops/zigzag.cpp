// Distributes points along each segment and pushes them to alternating sides.
#include <algorithm>

#include "curve/flatten.h"
#include "stage-kinds/shapes.h"
#include "stage-shape/ops/operators.h"
#include "stage-shape/ops/points.h"

namespace stage {

namespace {

// In curve parameters: how far to look to either side of a point for its direction.
constexpr double tangent_step = 0.0001;

// A quarter turn at length 1: (2, 0) gives (0, 1). Without a direction the result is zero, so the
// point stays where it is instead of becoming NaN.
Point normal_along(Point tangent) {
    const double l = length(tangent);
    return l > 1e-12 ? Point{-tangent.y, tangent.x} * (1 / l) : Point{};
}

}  // namespace

Result<void, ShapeError> apply(Geometry& geometry, const path_op::Zigzag& op) {
    if (!std::isfinite(op.size) || op.ridges < 1 || op.ridges > max_shape_pieces)
        return fail("지그재그 크기 또는 개수");
    if (op.size == 0) return {};
    // Three ridges make 4 steps per segment, at 0, 0.25, 0.5 and 0.75. The segment's end belongs
    // to the next segment.
    const size_t count = size_t(op.ridges) + 1;
    if (count > max_shape_pieces || geometry_size(geometry) * count > max_path_elements)
        return fail("경로 분할 수 초과");

    double side = op.size;  // continues alternating in the next subpath
    std::vector<Point> points;
    // Flips the side after each point, even one that has no direction and didn't move.
    const auto push = [&](Point p, Point tangent) {
        points.push_back(p + normal_along(tangent) * side);
        side = -side;
    };
    return rebuild_subpaths(
        geometry, [&](const GeometryItem&, PathView subpath, Path& out) -> Result<void, ShapeError> {
            points.clear();
            PathSegment last;
            for (const PathSegment& segment : segments(subpath)) {
                for (size_t i = 0; i < count; ++i) {
                    const double t = double(i) / double(count);
                    // At the ends of a segment the clamping leaves a one-sided difference. Its
                    // shorter length doesn't matter, because the normal is scaled to 1.
                    push(evaluate(segment, t), evaluate(segment, std::min(t + tangent_step, 1.0)) -
                                                   evaluate(segment, std::max(t - tangent_step, 0.0)));
                }
                last = segment;
            }
            // An open subpath still lacks its last point, whose direction is taken from just
            // before the end. A closed one returns to its first point instead.
            if (!subpath.closed() && !points.empty())
                push(last.end(), last.end() - evaluate(last, 1 - tangent_step));
            points_to_path(points, subpath.closed(), op.smooth, out);
            return {};
        });
}

}  // namespace stage
