// Checks the structure of a tree of parts, and which kinds may stand where.
#include "base/message.h"
#include "stage-core/limits.h"
#include "stage-kinds/shapes.h"
#include "stage-shape/read/reader.h"

namespace stage {

namespace {

// Gives nullptr for an unknown name, which check_shape_part_tree reports as an error.
const PartKindDef* find_shape_kind(std::string_view name) {
    for (const PartKindDef& kind : build_shape_part_kinds())
        if (kind.name == name) return &kind;
    return nullptr;
}

Result<void, ShapeError> check_props(const PartNode& part, const PartKindDef& kind) {
    for (const auto& [name, value] : part.props) {
        const PropDef* def = find_prop_def_in_list(kind.props, name);
        if (!def) return fail(fmt_part_issue(part, fill("모르는 속성 {}", name)));
        if (const auto checked = check_prop_value(*def, value); !checked)
            return fail(fmt_part_issue(part, fmt_value_error(checked.error())));
    }
    // Each name was found in kind.props above, so with no name repeated, equal sizes mean that
    // none is missing. A part with four of five properties fails here.
    if (part.props.size() != kind.props.size())
        return fail(fmt_part_issue(part, "기본값을 포함한 모든 속성이 필요하다"));
    return {};
}

// Calls read_shape_tree for its children, which comes back here for groups inside groups. The
// result is an ordinary tree with its transform and opacity filled in.
Result<ShapeTree, ShapeError> read_group(const PartResources& resources, const PartNode& part) {
    const Affine transform = TRY(read_part_transform(part));
    const float opacity = float(TRY(part_prop_number(part, "opacity")));
    // Disabled children are passed along too, as read_shape_tree skips them itself.
    ShapeTree tree = TRY(read_shape_tree(resources, part.children));
    tree.transform = transform;
    tree.opacity = opacity;
    return tree;
}

// A child that is no path source fails in read_path_source; with no enabled child the clip has an
// empty source list.
Result<ClipSpec, ShapeError> read_clip(const PartResources& resources, const PartNode& part) {
    ClipSpec clip;
    for (const PartNode& child : enabled_children(part))
        clip.sources.push_back(TRY(read_path_source(resources, child)));
    clip.rule = TRY(read_fill_rule(part));
    clip.inverse = TRY(part_prop_bool(part, "inverse"));
    return clip;
}

}  // namespace

// Checks a parent before its children, so an outer error is reported before an inner one. Disabled
// children are left out entirely: they may be of an unknown kind or stand under a part that takes
// no children.
Result<void, ShapeError> check_shape_part_tree(const PartNode& part, unsigned depth) {
    if (depth > max_part_depth) return fail(fmt_part_issue(part, "부품 깊이 초과"));
    const PartKindDef* kind = find_shape_kind(part.kind);
    if (!kind) return fail(fmt_part_issue(part, "알 수 없는 도형 부품"));
    if (!kind->children && !enabled_children(part).empty())
        return fail(fmt_part_issue(part, "자식을 둘 수 없다"));
    TRY(check_props(part, *kind));
    for (const PartNode& child : enabled_children(part)) TRY(check_shape_part_tree(child, depth + 1));
    return {};
}

// Items keep the order of the document, while clips go to a list of their own, so a clip's place
// among the items is not kept.
Result<ShapeTree, ShapeError> read_shape_tree(const PartResources& resources,
                                              std::span<const PartNode> parts) {
    ShapeTree tree;
    for (const PartNode& part : parts) {
        if (!part.enabled) continue;
        if (part.kind == "shape") {
            tree.items.push_back(TRY(read_shape(resources, part)));
        } else if (part.kind == "shape_group") {
            tree.items.push_back(TRY(read_group(resources, part)));
        } else if (part.kind == "shape_clip") {
            tree.clips.push_back(TRY(read_clip(resources, part)));
        } else if (part.kind == "shape_mesh") {
            tree.items.push_back(TRY(read_mesh(resources, part)));
        } else if (part.kind == "shape_freehand") {
            tree.items.push_back(TRY(read_freehand(resources, part)));
        } else {
            return fail(fmt_part_issue(part, "그룹이나 루트에 직접 둘 수 없다"));
        }
    }
    return tree;
}

Result<Affine, ShapeError> read_part_transform(const PartNode& part) {
    constexpr double radians = std::numbers::pi / 180;
    const double rotation = TRY(part_prop_number(part, "rotation"));
    const Point scale = TRY(read_vec2_prop(part, "scale")), position = TRY(read_vec2_prop(part, "position"));
    const double skew = TRY(part_prop_number(part, "skew"));
    const Point anchor = TRY(read_vec2_prop(part, "anchor"));
    const Affine sheared{1, 0, std::tan(skew * radians), 1, 0, 0};
    // Works from right to left: the anchor moves to the origin, then come scale, skew and
    // rotation, which leave the origin where it is, and last the move to position. So the anchor
    // lands on position: with anchor 20,20 and position 0,0 the point 20,20 goes to 0,0.
    return Affine::translate(position) * Affine::rotate(rotation * radians) * sheared *
           Affine::scale(scale.x, scale.y) * Affine::translate(-anchor);
}

}  // namespace stage
