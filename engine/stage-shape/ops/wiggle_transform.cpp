// Moves, turns and scales each path at random.
#include <numbers>

#include "curve/measure.h"
#include "stage-shape/ops/noise.h"
#include "stage-shape/ops/operators.h"

namespace stage {

namespace {

constexpr uint64_t path_step = 15755400384260043839u;
// Added to a path's key so that its scale and turn use other noise than its movement.
constexpr uint64_t scale_key = 11400714819323198485u, turn_key = 4354685564936845354u;

// Scales and turns around the centre, then moves. Noise of 0 leaves the path unchanged, as scales
// are offsets from 1: a scale of 0.2 with noise of -0.5 gives 1 - 0.1 = 0.9.
Affine wiggled(const path_op::WiggleTransform& op, uint64_t number, Point centre) {
    const uint64_t key = number * path_step;
    const Point move = noise_pair(key ^ op.seed, op.phase);
    const Point scale = noise_pair((key + scale_key) ^ op.seed, op.phase);
    const double turn = noise_pair((key + turn_key) ^ op.seed, op.phase).x;
    return Affine::translate(centre + Point{op.position.x * move.x, op.position.y * move.y}) *
           Affine::rotate(op.rotation * std::numbers::pi / 180 * turn) *
           Affine::scale(1 + op.scale.x * scale.x, 1 + op.scale.y * scale.y) * Affine::translate(-centre);
}

}  // namespace

Result<void, ShapeError> apply(Geometry& geometry, const path_op::WiggleTransform& op) {
    if (!std::isfinite(op.rotation) || !std::isfinite(op.phase) || !is_finite(op.position) ||
        !is_finite(op.scale))
        return fail("위글 변형 값");
    // Counts on through all items, so that paths at the same place in different items get
    // different keys.
    uint64_t number = 0;
    for (GeometryItem& item : geometry)
        for (Path& path : item.paths) path.transform(wiggled(op, number++, bounding_box(path).centre()));
    return {};
}

}  // namespace stage
