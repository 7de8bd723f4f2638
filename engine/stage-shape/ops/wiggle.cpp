// Distributes points along each segment and moves them at random.
#include "curve/flatten.h"
#include "stage-kinds/shapes.h"
#include "stage-shape/ops/noise.h"
#include "stage-shape/ops/operators.h"
#include "stage-shape/ops/points.h"

namespace stage {

namespace {

constexpr uint64_t point_step = 11400714819323198485u;

}  // namespace

Result<void, ShapeError> apply(Geometry& geometry, const path_op::Wiggle& op) {
    if (!std::isfinite(op.size) || !std::isfinite(op.phase) || op.detail < 1 || op.detail > max_shape_pieces)
        return fail("위글 크기, 분할 수 또는 위상");
    if (op.size == 0) return {};
    // Checked before any point is made, since every segment yields `detail` points.
    if (geometry_size(geometry) * op.detail > max_path_elements) return fail("경로 분할 수 초과");

    uint64_t number = 0;  // counts on through all subpaths
    std::vector<Point> points;
    // The noise key comes from the point's number and the seed, not from its coordinates. Adding
    // or removing a point therefore changes the keys of all points after it.
    const auto push = [&](Point p) {
        points.push_back(p + noise_pair((number++ * point_step) ^ op.seed, op.phase) * op.size);
    };
    return rebuild_subpaths(
        geometry, [&](const GeometryItem&, PathView subpath, Path& out) -> Result<void, ShapeError> {
            points.clear();
            Point end;
            for (const PathSegment& segment : segments(subpath)) {
                // A detail of 4 gives the fractions 0, 0.25, 0.5 and 0.75. The end is left to the
                // next segment; pushed twice, it would get two different offsets and tear the
                // outline apart there.
                for (uint32_t i = 0; i < op.detail; ++i) push(evaluate(segment, double(i) / op.detail));
                end = segment.end();
            }
            if (!subpath.closed() && !points.empty()) push(end);
            points_to_path(points, subpath.closed(), op.smooth, out);
            return {};
        });
}

}  // namespace stage
