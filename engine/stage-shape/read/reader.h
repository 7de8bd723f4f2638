// Functions shared by the readers of parts.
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
// Returns the value for a text property, or the message as an error of the part.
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

// Returns "{}의 자식으로 쓸 수 없다" as an error of the child.
ShapeError unwanted_child(const PartNode& parent, const PartNode& child);

// ---- The readers, each with a file of its own

bool is_path_source(std::string_view kind);
Result<PathSource, ShapeError> read_path_source(const PartResources& resources, const PartNode& part);

// Reads any path operator.
Result<PathOp, ShapeError> read_path_op(const PartNode& part);
Result<path_op::Slice, ShapeError> read_slice_guides(const PartNode& part);

Result<ShapeSpec, ShapeError> read_shape(const PartResources& resources, const PartNode& shape);

struct DashSpec {
    std::vector<double> lengths;
    double offset = 0;
    bool fit_segments = false;
};
Result<DashSpec, ShapeError> read_dash(const PartNode& part);

struct ReadPaint {
    PaintSpec paint;
    bool below = false;  // drawn below the paints before it
};
Result<ReadPaint, ShapeError> read_paint(const PartResources& resources, const PartNode& part);

bool is_brush(std::string_view kind);
Result<ShapeBrush, ShapeError> read_brush_part(const PartResources& resources, const PartNode& part);
// Whether colours are mixed as they are encoded.
Result<bool, ShapeError> read_srgb_interpolation(const PartResources& resources, const PartNode& part);
Result<ShapePicture, ShapeError> read_picture_prop(const PartResources& resources, const PartNode& part);
// Adds stops so that mixing premultiplied colours looks like mixing straight ones.
std::vector<PaintStop> expand_straight_alpha(std::span<const PaintStop> stops, bool srgb_interpolation);

Result<MeshSpec, ShapeError> read_mesh(const PartResources& resources, const PartNode& part);
Result<FreehandSpec, ShapeError> read_freehand(const PartResources& resources, const PartNode& part);

}  // namespace stage
