// Copies everything, each copy moved, turned, scaled and faded further than the one before.
#include <algorithm>
#include <numbers>

#include "curve/flatten.h"
#include "stage-kinds/shapes.h"
#include "stage-shape/ops/operators.h"

namespace stage {

namespace {

bool is_valid(const path_op::Repeat& op) {
    return std::isfinite(op.start_opacity) && std::isfinite(op.end_opacity) && std::isfinite(op.offset) &&
           is_finite(op.anchor) && is_finite(op.position) && is_finite(op.scale) &&
           std::isfinite(op.rotation) && op.copies >= 0 && op.copies <= max_shape_pieces;
}

// Read from right to left: the anchor goes to the origin, the copy is scaled and turned there,
// then moved back and on by the position. Scales multiply from copy to copy, so 0.5 at step 3
// gives 0.125, while position and rotation grow linearly.
Affine copy_transform(const path_op::Repeat& op, double step) {
    return Affine::translate(op.anchor + op.position * step) *
           Affine::rotate(op.rotation * step * std::numbers::pi / 180) *
           Affine::scale(std::pow(op.scale.x, step), std::pow(op.scale.y, step)) *
           Affine::translate(-op.anchor);
}

// With 2.5 copies the count is 3, and the copy at index 2 gets min(2.5 - 2, 1) = 0.5 of its
// opacity. A single copy would divide by 0, hence the divisor of at least 1.
float copy_opacity(const path_op::Repeat& op, size_t index, size_t count) {
    const float t = float(index) / float(std::max<size_t>(count - 1, 1));
    const float start = std::clamp(op.start_opacity, 0.0f, 1.0f),
                end = std::clamp(op.end_opacity, 0.0f, 1.0f);
    // Only the last copy can be partly there.
    return (start * (1 - t) + end * t) * float(std::min(op.copies - double(index), 1.0));
}

}  // namespace

Result<void, ShapeError> apply(Geometry& geometry, const path_op::Repeat& op) {
    if (!is_valid(op)) return fail("리피터 값");
    const size_t count = size_t(std::ceil(op.copies));
    // Multiplied as doubles, so the product can't wrap around, and checked before any memory is
    // reserved.
    if (double(geometry_size(geometry)) * double(count) > max_path_elements)
        return fail("복사한 경로 수 초과");
    Geometry copies;
    copies.reserve(geometry.size() * count);
    for (size_t i = 0; i < count; ++i) {
        // Only the order in the list changes; the transform and opacity follow the index. Three
        // copies are added as 0, 1, 2 or as 2, 1, 0.
        const size_t index = op.above ? i : count - 1 - i;
        const Affine transform = copy_transform(op, op.offset + double(index));
        const float opacity = copy_opacity(op, index, count);
        for (const GeometryItem& item : geometry)
            copies.push_back(
                {item.paths, transform * item.transform, item.tolerance, item.opacity * opacity});
    }
    geometry = std::move(copies);
    return {};
}

}  // namespace stage
