// Merges the paths of each item into one.
#include "curve/overlay.h"
#include "stage-shape/ops/operators.h"

namespace stage {

namespace {

Result<Path, ShapeError> combine(const GeometryItem& item, OverlayRule how, FillRule rule) {
    // The first path is resolved alone by the fill rule, then the others are applied one after
    // another. For Difference this means the first path minus every later one. The item must have
    // at least one path, which apply() ensures.
    Polylines region = overlay_contours(TRY(path_to_contours(item.paths[0], item.tolerance)), rule);
    for (const Path& path : std::span(item.paths).subspan(1))
        region = overlay_contours(region, TRY(path_to_contours(path, item.tolerance)), how, rule);
    return contours_to_path(region);
}

Result<Path, ShapeError> merge(const GeometryItem& item, const path_op::Merge& op) {
    // Compound and Clockwise work on the joined paths at once and ignore op.rule; the other modes
    // use it to decide what is inside each path.
    switch (op.mode) {
        case MergeMode::Compound:
            return join_paths(item.paths);
        case MergeMode::Clockwise:
            return Path(TRY(simplify_path(join_paths(item.paths), FillRule::Positive, item.tolerance)));
        case MergeMode::Union:
            return combine(item, OverlayRule::Union, op.rule);
        case MergeMode::Subtract:
            return combine(item, OverlayRule::Difference, op.rule);
        case MergeMode::Intersect:
            return combine(item, OverlayRule::Intersect, op.rule);
        case MergeMode::Exclude:
            return combine(item, OverlayRule::Xor, op.rule);
    }
    return Path{};
}

}  // namespace

Result<void, ShapeError> apply(Geometry& geometry, const path_op::Merge& op) {
    for (GeometryItem& item : geometry) {
        if (item.paths.empty()) continue;
        // The result must be complete before the paths are cleared, since it is made from them. If
        // an item fails, those before it are already merged.
        Path merged = TRY(merge(item, op));
        item.paths.clear();
        item.paths.push_back(std::move(merged));
    }
    return {};
}

}  // namespace stage
