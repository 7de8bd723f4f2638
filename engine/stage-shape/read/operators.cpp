// Reads the parts that change paths.
#include "stage-shape/read/reader.h"

namespace stage {

namespace {

using Read = Result<PathOp, ShapeError>;

// Any other text gives false and no error, so the callers below don't refuse unknown words
// themselves.
Result<bool, ShapeError> is_text(const PartNode& part, std::string_view prop, std::string_view text) {
    return TRY(part_prop_text(part, prop)) == text;
}

// Unwraps the Slice and wraps it again as a PathOp. The same guide reader serves meshes, which
// need the bare Slice.
Read read_slice(const PartNode& part) {
    return TRY(read_slice_guides(part));
}

// The three numbers are passed on as read; their order and range aren't checked here.
Read read_trim(const PartNode& part) {
    path_op::Trim op;
    TRY(read_part_props(part, {{"start", &op.start}, {"end", &op.end}, {"offset", &op.offset}}));
    op.sequential = TRY(is_text(part, "mode", "sequential"));
    return op;
}

// Fills the fields through pointers into op, and read_part_props reports a failure before op is
// returned, so a half-filled repeat never gets out.
Read read_repeat(const PartNode& part) {
    path_op::Repeat op;
    TRY(read_part_props(part, {{"copies", &op.copies},
                               {"offset", &op.offset},
                               {"anchor", &op.anchor},
                               {"position", &op.position},
                               {"scale", &op.scale},
                               {"rotation", &op.rotation},
                               {"start_opacity", &op.start_opacity},
                               {"end_opacity", &op.end_opacity},
                               {"above", &op.above}}));
    return op;
}

// Chooses between two operations. Radius 8 alone gives a plain Round; the figma method, or a
// single shape_round_radius child, gives RoundCorners.
Read read_round(const PartNode& part) {
    const double radius = TRY(part_prop_number(part, "radius"));
    const double smoothing = TRY(part_prop_number(part, "smoothing"));
    const bool figma = TRY(is_text(part, "method", "figma"));
    std::vector<VertexRadius> vertices;
    for (const PartNode& child : enabled_children(part)) {
        if (child.kind != "shape_round_radius") return fail(unwanted_child(part, child));
        // The vertex number is rounded to a whole count: 2.5 becomes 3. Repeated vertex numbers
        // are kept in the order of the children.
        const uint32_t vertex = TRY(part_prop_count(child, "vertex"));
        vertices.push_back({vertex, TRY(part_prop_number(child, "radius"))});
    }
    // The simple form is possible only if nothing beyond the common radius was asked for.
    // Smoothing has to be part of the test, or the error below could not be reached for a part
    // without children.
    if (vertices.empty() && smoothing == 0 && !figma) return path_op::Round{radius};
    if (!figma && smoothing != 0) return fail(fmt_part_issue(part, "스무딩은 figma 방식에서만 쓴다"));
    // The common radius goes along with the list of single radii.
    return path_op::RoundCorners{figma, radius, smoothing, std::move(vertices)};
}

// Listed in the table only to give a clearer message when the part stands directly among the
// operators. Inside shape_round, read_round handles it and this function isn't called.
Read read_round_radius(const PartNode& part) {
    return fail(fmt_part_issue(part, "shape_round의 자식으로만 쓴다"));
}

// The outer radius is read first, so it is the one reported when both are wrong.
Read read_round_alternating(const PartNode& part) {
    const double outer = TRY(part_prop_number(part, "outer"));
    return path_op::RoundAlternating{outer, TRY(part_prop_number(part, "inner"))};
}

// Join and miter limit are read apart from the amount, because the join is a word that read_join
// has to translate.
Read read_offset(const PartNode& part) {
    path_op::Offset op;
    op.amount = TRY(part_prop_number(part, "amount"));
    op.join = TRY(read_join(part));
    op.miter_limit = TRY(part_prop_number(part, "miter_limit"));
    return op;
}

Read read_offset_copies(const PartNode& part) {
    path_op::OffsetCopies op;
    TRY(read_part_props(part, {{"amount", &op.amount}, {"step", &op.step}, {"copies", &op.copies}}));
    op.join = TRY(read_join(part));
    op.miter_limit = TRY(part_prop_number(part, "miter_limit"));
    return op;
}

// The mode says how paths are combined, and the fill rule is read whichever mode is chosen.
Read read_merge(const PartNode& part) {
    constexpr Choice<MergeMode> modes[] = {
        {"compound", MergeMode::Compound},   {"clockwise", MergeMode::Clockwise},
        {"union", MergeMode::Union},         {"subtract", MergeMode::Subtract},
        {"intersect", MergeMode::Intersect}, {"exclude", MergeMode::Exclude},
    };
    const MergeMode mode = TRY(read_choice(part, "mode", modes, "병합 방식"));
    return path_op::Merge{mode, TRY(read_fill_rule(part))};
}

Read read_pucker(const PartNode& part) {
    return path_op::Pucker{TRY(part_prop_number(part, "amount"))};
}

Read read_twist(const PartNode& part) {
    path_op::Twist op;
    TRY(read_part_props(part, {{"center", &op.center}, {"angle", &op.angle}, {"radius", &op.radius}}));
    return op;
}

// Corners is smooth only for that exact word; anything else leaves them sharp as far as this flag
// goes.
Read read_zigzag(const PartNode& part) {
    path_op::Zigzag op;
    TRY(read_part_props(part, {{"size", &op.size}, {"ridges", &op.ridges}}));
    op.smooth = TRY(is_text(part, "corners", "smooth"));
    return op;
}

// Seed and phase are only stored here, and no random numbers are drawn while reading.
Read read_wiggle(const PartNode& part) {
    path_op::Wiggle op;
    TRY(read_part_props(
        part, {{"size", &op.size}, {"detail", &op.detail}, {"seed", &op.seed}, {"phase", &op.phase}}));
    op.smooth = TRY(is_text(part, "corners", "smooth"));
    return op;
}

Read read_wiggle_transform(const PartNode& part) {
    path_op::WiggleTransform op;
    TRY(read_part_props(part, {{"position", &op.position},
                               {"rotation", &op.rotation},
                               {"scale", &op.scale},
                               {"seed", &op.seed},
                               {"phase", &op.phase}}));
    return op;
}

// Maps a part kind to its reader. The readers take no resources, so an operator can't refer to a
// picture or to the project's settings.
constexpr struct {
    std::string_view kind;
    Read (*read)(const PartNode& part);
} operators[] = {
    {"shape_slice", read_slice},
    {"shape_trim", read_trim},
    {"shape_repeat", read_repeat},
    {"shape_round", read_round},
    {"shape_round_radius", read_round_radius},
    {"shape_round_alternating", read_round_alternating},
    {"shape_offset", read_offset},
    {"shape_offset_copies", read_offset_copies},
    {"shape_merge", read_merge},
    {"shape_pucker", read_pucker},
    {"shape_twist", read_twist},
    {"shape_zigzag", read_zigzag},
    {"shape_wiggle", read_wiggle},
    {"shape_wiggle_transform", read_wiggle_transform},
};

}  // namespace

// A linear search over a short table. Kinds that are valid elsewhere, such as shape_feather, end
// in the refusal.
Result<PathOp, ShapeError> read_path_op(const PartNode& part) {
    for (const auto& op : operators)
        if (op.kind == part.kind) return op.read(part);
    return fail(fmt_part_issue(part, "경로 연산이 아니다"));
}

// Sorts the guides into two lists by axis, each in the order of the children. Order and range
// aren't checked here, as the size of the sliced content isn't known yet. No guides at all is a
// valid, empty result.
Result<path_op::Slice, ShapeError> read_slice_guides(const PartNode& part) {
    path_op::Slice op;
    for (const PartNode& child : enabled_children(part)) {
        if (child.kind != "shape_guide") return fail(unwanted_child(part, child));
        // Declared inside the loop so that each child starts with a fresh guide.
        SliceGuide guide;
        TRY(read_part_props(child, {{"source", &guide.source}, {"target", &guide.target}}));
        (TRY(is_text(child, "axis", "x")) ? op.x : op.y).push_back(guide);
    }
    return op;
}

}  // namespace stage
