/*
 * Picks the apply overload for the operator held in a PathOp, and has helpers that measure
 * geometry and join paths.
 */
#include "stage-shape/ops/path_op.h"

#include "stage-shape/ops/operators.h"

namespace stage {

Result<void, ShapeError> apply_path_op(Geometry& geometry, const PathOp& op) {
    // An operator added to PathOp needs an overload in operators.h, or this doesn't compile.
    return std::visit([&](const auto& kind) { return apply(geometry, kind); }, op);
}

size_t geometry_size(const Geometry& geometry) {
    size_t size = geometry.size();
    for (const GeometryItem& item : geometry)
        for (const Path& path : item.paths) size += 1 + path.verbs.size();
    return size;
}

Path join_paths(std::span<const Path> paths) {
    Path joined;
    for (const Path& path : paths) joined.append(path);
    return joined;
}

}  // namespace stage
