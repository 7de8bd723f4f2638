// Walks over the tree of shapes and collects their paths.
#include <algorithm>

#include "base/match.h"
#include "curve/flatten.h"
#include "stage-core/limits.h"
#include "stage-shape/draw/items.h"
#include "stage-shape/draw/paint.h"
#include "stage-shape/geometry.h"
#include "stage-shape/ops/flat_size.h"

namespace stage {

namespace {

// About 1.22e-6. shape_tolerance refuses anything finer than this.
constexpr double least_tolerance = 0.64 / (1 << 19);

Result<std::vector<Path>, ShapeError> build_source_paths(std::span<const PathSource> sources) {
    std::vector<Path> paths;
    paths.reserve(sources.size());
    // Starts at 1, and each path adds its verbs plus 1, so a single path of 999,998 verbs counts
    // as 1,000,000. The test inside the loop stops before further sources are built.
    size_t size = 1;  // counted like geometry_size
    for (const PathSource& source : sources) {
        paths.push_back(TRY(build_shape_source_path(source)));
        size += paths.back().verbs.size() + 1;
        if (size > max_path_elements) return fail("경로 수 초과");
    }
    return paths;
}

// Copies can be larger than the original, so its curves need more lines.
double largest_copy(const path_op::Repeat& repeat) {
    // Zero, negative and NaN copies count as no growth.
    if (!(repeat.copies > 0)) return 1;
    double largest = 1;
    // The highest exponent: 18 copies at offset 0 end at 17, so a scale of 2 grows to 2^17 =
    // 131,072.
    const double last = std::ceil(repeat.copies) + repeat.offset - 1;
    // A power moves in one direction as its exponent grows, so testing both ends is enough. The
    // first copy can be the largest: a scale of 0.5 with offset -3 gives 8.
    for (const double scale : {repeat.scale.x, repeat.scale.y})
        for (const double copy : {repeat.offset, last})
            largest = std::fmax(largest, std::pow(std::abs(scale), copy));  // fmax ignores NaN
    return largest;
}

// Divides the tolerance for the transform by the growth of each Repeat in turn, because their
// growths multiply: two that each enlarge 4 times leave a sixteenth.
Result<double, ShapeError> shape_tolerance(const ShapeSpec& shape, const Affine& transform, double scale) {
    double tolerance = TRY(flatten_tolerance_for_transform(transform, scale));
    for (const PathOp& op : shape.ops)
        if (const auto* repeat = std::get_if<path_op::Repeat>(&op)) tolerance /= largest_copy(*repeat);
    // Written as a negated test so that NaN fails too. Infinite growth brings the tolerance to 0,
    // which also fails.
    if (!(tolerance >= least_tolerance)) return fail("복사 확대율 한도 초과");
    return tolerance;
}

// Picks the ops whose input must pass the flat size check in apply_ops. A Merge in Compound mode
// needs none.
bool makes_polygons(const PathOp& op) {
    if (const auto* merge = std::get_if<path_op::Merge>(&op)) return merge->mode != MergeMode::Compound;
    return std::holds_alternative<path_op::Slice>(op) || std::holds_alternative<path_op::Offset>(op) ||
           std::holds_alternative<path_op::OffsetCopies>(op);
}

template <class Check>
Result<void, ShapeError> check_paths(const Geometry& geometry, const Check& check) {
    for (const GeometryItem& item : geometry)
        for (const Path& path : item.paths) TRY(check(item, path));
    return {};
}

// Runs each op on the result of the one before it. The limits are tested again after each step, so
// the next op starts from bounded paths and finite transforms.
Result<void, ShapeError> apply_ops(Geometry& geometry, std::span<const PathOp> ops) {
    for (const PathOp& op : ops) {
        // Curves turn into many lines when flattened, so their size is tested with the item's own
        // tolerance before the op runs.
        if (makes_polygons(op))
            TRY(check_paths(geometry, [](const GeometryItem& item, const Path& path) {
                return check_flat_size(path, item.tolerance);
            }));
        TRY(apply_path_op(geometry, op));
        if (geometry_size(geometry) > max_path_elements) return fail("연산 결과가 너무 크다");
        for (const GeometryItem& item : geometry)
            if (!is_finite(item.transform)) return fail("복제 행렬 범위 초과");
        TRY(check_paths(geometry,
                        [](const GeometryItem&, const Path& path) { return check_path_limits(path); }));
    }
    return {};
}

Result<void, ShapeError> draw(ShapeDrawOutput& output, const ShapeSpec& shape, const Affine& transform) {
    std::vector<Path> paths = TRY(build_source_paths(shape.sources));
    const double tolerance = TRY(shape_tolerance(shape, transform, output.scale));
    Geometry geometry;
    geometry.push_back({std::move(paths), {}, tolerance, 1});
    TRY(apply_ops(geometry, shape.ops));
    // Only with one source and no ops is the path still that of its source. The pointer refers
    // into shape.sources, so it is valid only as long as the shape.
    const PathSource* single = shape.sources.size() == 1 && shape.ops.empty() ? &shape.sources[0] : nullptr;
    for (GeometryItem& item : geometry) {
        // The opacity goes around all paints of the item as one group, not onto each paint.
        const size_t pops = TRY(push_opacity_item(output, item.opacity));
        const Path path = item.paths.size() == 1 ? std::move(item.paths[0]) : join_paths(item.paths);
        for (const PaintSpec& paint : shape.paints)
            TRY(build_shape_paint(output, path, paint, transform * item.transform, single));
        push_pop_items(output, pops);
    }
    return {};
}

}  // namespace

// Recurses into nested groups, passing on the combined transform. If it fails, groups already
// pushed stay without their pops, so the output's items must not be used.
Result<void, ShapeError> build_shape_geometry(ShapeDrawOutput& output, const ShapeTree& tree,
                                              const Affine& parent, unsigned depth) {
    const Affine transform = parent * tree.transform;
    if (depth >= max_nesting || !is_finite(transform)) return fail("그룹 깊이 또는 행렬");
    // Counts the groups to close after the items: an opacity of 0.5 and two clips need three pops.
    size_t pops = TRY(push_opacity_item(output, tree.opacity));
    for (const ClipSpec& clip : tree.clips) {
        Path path = join_paths(TRY(build_source_paths(clip.sources)));
        push_clip_item(output, std::move(path), transform, clip.rule, clip.inverse);
        ++pops;
    }
    for (const ShapeTreeItem& item : tree.items) {
        TRY(match(
            item,
            [&](const ShapeTree& group) { return build_shape_geometry(output, group, transform, depth + 1); },
            [&](const ShapeSpec& shape) { return draw(output, shape, transform); },
            [&](const MeshSpec& mesh) { return draw_mesh_item(output, mesh, transform); },
            [&](const FreehandSpec& freehand) { return draw_freehand_item(output, freehand, transform); }));
    }
    push_pop_items(output, pops);
    return {};
}

// One output serves all parts, so its running totals limit the whole list. Disabled parts skip the
// check but are still passed to read_shape_tree. On an error the local output is dropped with its
// unfinished groups.
Result<DrawList, ShapeError> shape_parts_to_draw_list(const PartResources& resources,
                                                      std::span<const PartNode> parts) {
    for (const PartNode& part : parts)
        if (part.enabled) TRY(check_shape_part_tree(part));
    ShapeDrawOutput output;
    TRY(build_shape_geometry(output, TRY(read_shape_tree(resources, parts))));
    return std::move(output.items);
}

}  // namespace stage
