// Each operator has its own file. They are called by apply_path_op.
#pragma once

#include "stage-shape/ops/path_op.h"

namespace stage {

Result<void, ShapeError> apply(Geometry& geometry, const path_op::RoundAlternating& op);
Result<void, ShapeError> apply(Geometry& geometry, const path_op::Slice& op);
Result<void, ShapeError> apply(Geometry& geometry, const path_op::OffsetCopies& op);
Result<void, ShapeError> apply(Geometry& geometry, const path_op::WiggleTransform& op);
Result<void, ShapeError> apply(Geometry& geometry, const path_op::Trim& op);
Result<void, ShapeError> apply(Geometry& geometry, const path_op::Repeat& op);
Result<void, ShapeError> apply(Geometry& geometry, const path_op::Round& op);
Result<void, ShapeError> apply(Geometry& geometry, const path_op::Offset& op);
Result<void, ShapeError> apply(Geometry& geometry, const path_op::Merge& op);
Result<void, ShapeError> apply(Geometry& geometry, const path_op::Pucker& op);
Result<void, ShapeError> apply(Geometry& geometry, const path_op::Twist& op);
Result<void, ShapeError> apply(Geometry& geometry, const path_op::Zigzag& op);
Result<void, ShapeError> apply(Geometry& geometry, const path_op::Wiggle& op);
Result<void, ShapeError> apply(Geometry& geometry, const path_op::RoundCorners& op);

// Replaces each path with what `rebuild(item, subpath, out)` appends for its subpaths. A path is only
// replaced if all its subpaths succeed.
template <class Rebuild>
Result<void, ShapeError> rebuild_subpaths(Geometry& geometry, const Rebuild& rebuild) {
    for (GeometryItem& item : geometry) {
        for (Path& path : item.paths) {
            Path out;
            for (const PathView& subpath : split_subpaths(path)) TRY(rebuild(item, subpath, out));
            path = std::move(out);
        }
    }
    return {};
}

}  // namespace stage
