// What all readers of parts share.
#pragma once

#include <ranges>

#include "stage-core/part/read_props.h"
#include "stage-shape/tree.h"

namespace stage {

inline auto enabled_children(const PartNode& part) {
    return part.children | std::views::filter(&PartNode::enabled);
}

template <class T>
struct Choice {
    std::string_view name;
    T value;
};
// The value of a text property, or the message as the part's error.
template <class T, size_t count>
Result<T, ShapeError> read_choice(const PartNode& part, std::string_view prop,
                                  const Choice<T> (&choices)[count], std::string_view message) {
    const std::string_view text = TRY(part_prop_text(part, prop));
    for (const Choice<T>& choice : choices)
        if (choice.name == text) return choice.value;
    return fail(fmt_part_issue(part, message));
}

Result<FillRule, ShapeError> read_fill_rule(const PartNode& part);
Result<Join, ShapeError> read_join(const PartNode& part);

// "{}의 자식으로 쓸 수 없다", about the child.
ShapeError unwanted_child(const PartNode& parent, const PartNode& child);

// ---- The readers, one file each

bool is_path_source(std::string_view kind);
Result<PathSource, ShapeError> check_path_source_parts(const PartResources& resources, const PartNode& part);

// Any path operator.
Result<PathOp, ShapeError> list_path_op_kinds(const PartNode& part);
Result<path_op::Slice, ShapeError> read_slice_guides(const PartNode& part);

Result<ShapeSpec, ShapeError> check_shared_dash_parts(const PartResources& resources, const PartNode& shape);

struct DashSpec {
    std::vector<double> lengths;
    double offset = 0;
    bool fit_segments = false;
};
Result<DashSpec, ShapeError> check_dash_part(const PartNode& part);

struct ReadPaint {
    PaintSpec paint;
    bool below = false;  // the paints before it
};
Result<ReadPaint, ShapeError> read_paint(const PartResources& resources, const PartNode& part);

bool is_brush(std::string_view kind);
Result<ShapeBrush, ShapeError> check_gradient_paint_part(const PartResources& resources,
                                                         const PartNode& part);
// Whether colours are mixed as they are encoded.
Result<bool, ShapeError> check_gradient_space_prop(const PartResources& resources, const PartNode& part);
Result<ShapePicture, ShapeError> check_image_ref_prop(const PartResources& resources, const PartNode& part);
// More stops, so that mixing premultiplied colours looks like mixing straight ones.
std::vector<PaintStop> expand_straight_alpha(std::span<const PaintStop> stops, bool srgb_interpolation);

Result<MeshSpec, ShapeError> check_mesh_part(const PartResources& resources, const PartNode& part);
Result<FreehandSpec, ShapeError> check_brush_stroke_part(const PartResources& resources,
                                                         const PartNode& part);

}  // namespace stage
