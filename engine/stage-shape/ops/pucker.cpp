// Pulls corners towards the middle of their subpath and pushes the curves between them outwards.
#include "stage-shape/ops/operators.h"

namespace stage {

namespace {

// Averages the start of each segment. On a closed subpath the closing line ends where the first
// segment starts, so only an open one adds its last end, and no corner counts twice.
Point middle_of_corners(PathView subpath) {
    Point sum, end;
    double count = 0;
    for (const PathSegment& segment : segments(subpath)) {
        sum = sum + segment.start();
        end = segment.end();
        ++count;
    }
    if (!subpath.closed()) {
        sum = sum + end;
        ++count;
    }
    return sum * (1 / count);
}

}  // namespace

// With an amount of 0.5 and the middle at 0, a corner at 10 moves in to 5 and a control point at
// 10 moves out to 15. A negative amount swaps the two directions.
Result<void, ShapeError> apply(Geometry& geometry, const path_op::Pucker& op) {
    if (!std::isfinite(op.amount)) return fail("퍼커 크기");
    if (op.amount == 0) return {};
    return rebuild_subpaths(
        geometry, [&](const GeometryItem&, PathView subpath, Path& out) -> Result<void, ShapeError> {
            const SegmentRange all = segments(subpath);
            if (all.begin() == all.end()) return {};
            const Point middle = middle_of_corners(subpath);
            const auto in = [&](Point p) { return p + (middle - p) * op.amount; };
            const auto away = [&](Point p) { return p - (middle - p) * op.amount; };
            out.move_to(in(subpath.points.front()));
            for (const PathSegment& segment : all) {
                // Lines become cubics too, because only control points can bend a straight side.
                const PathSegment cubic = to_cubic(segment);
                out.cubic_to(away(cubic.p[1]), away(cubic.p[2]), in(cubic.p[3]));
            }
            if (subpath.closed()) out.close();
            return {};
        });
}

}  // namespace stage
