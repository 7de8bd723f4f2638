// Replaces each path with outlines at growing distances.
#include "curve/flatten.h"
#include "stage-kinds/shapes.h"
#include "stage-shape/ops/offset.h"
#include "stage-shape/ops/operators.h"

namespace stage {

Result<void, ShapeError> apply(Geometry& geometry, const path_op::OffsetCopies& op) {
    // Rejects excessive requests before any path is flattened. op.amount needs no test here, as
    // check_offset sees it within each distance.
    if (op.copies > max_shape_pieces || !std::isfinite(op.step) ||
        geometry_size(geometry) * op.copies > max_path_elements)
        return fail("오프셋 복사 수 또는 간격");
    size_t size = 0;
    for (GeometryItem& item : geometry) {
        std::vector<OffsetSource> sources;
        std::vector<Path> copies;
        for (uint32_t i = 0; i < op.copies; ++i) {
            const double distance = op.amount + i * op.step;
            TRY(check_offset(distance, op.miter_limit));
            // Flattening waits for the first distance other than 0, and later copies share the
            // result. sources[k] belongs to item.paths[k].
            if (distance != 0 && sources.empty())
                for (const Path& path : item.paths)
                    sources.push_back(TRY(OffsetSource::from_path(path, item.tolerance)));
            ++size;
            for (size_t k = 0; k < item.paths.size(); ++k) {
                copies.push_back(distance == 0 ? item.paths[k]
                                               : TRY(sources[k].move(op.join, distance, op.miter_limit)));
                size += 1 + copies.back().verbs.size();
            }
            // Joins can add points beyond the estimate above, so the running total over the items
            // is checked after each copy.
            if (size > max_path_elements) return fail("오프셋 복사 결과 크기 초과");
        }
        // Waits until the last copy, since the loop still reads the old paths.
        item.paths = std::move(copies);
    }
    return {};
}

}  // namespace stage
