// Reads freehand strokes, which paint, clone from a picture or erase.
#include "curve/flatten.h"
#include "stage-shape/read/reader.h"

namespace stage {

namespace {

// Accepts an open path of 1 to max_path_elements points whose handles are all zero. The size is
// tested before the points are walked.
bool is_point_list(const PathValue& path) {
    return !path.closed && !path.points.empty() && path.points.size() <= max_path_elements &&
           std::ranges::all_of(path.points, [](const PathPoint& point) {
               return point.handle_in == Point{} && point.handle_out == Point{};
           });
}

// The tool decides how many enabled children are allowed: a brush takes none or one, clone and
// erase take none. An unknown tool and a wrong count end in the same refusal at the bottom.
Result<decltype(FreehandSpec::tool), ShapeError> read_tool(const PartResources& resources,
                                                           const PartNode& part) {
    const std::string_view tool = TRY(part_prop_text(part, "tool"));
    auto children = enabled_children(part);
    const auto count = std::ranges::distance(children);
    if (tool == "brush" && count <= 1) {
        const bool gamma = TRY(read_srgb_interpolation(resources, part));
        // Without a child the stroke is painted in the part's own colour; with one, that colour
        // isn't read here.
        if (count == 0) return freehand::Brush{TRY(part_prop_color(part, "color")), gamma};
        return freehand::Brush{TRY(read_brush_part(resources, children.front())), gamma};
    }
    if (tool == "clone" && count == 0) {
        ShapePicture picture = TRY(read_picture_prop(resources, part));
        const Point source = TRY(read_vec2_prop(part, "source"));
        return freehand::Clone{std::move(picture), source};
    }
    if (tool == "erase" && count == 0) return freehand::Erase{};
    return fail(fmt_part_issue(part, "붓은 그리기 도구에만 하나 넣는다"));
}

}  // namespace

Result<FreehandSpec, ShapeError> read_freehand(const PartResources& resources, const PartNode& part) {
    // The path is checked before the tool, so a closed path is reported even if the tool is wrong
    // too.
    const PathValue& path = *TRY(part_prop_path(part));
    if (!is_point_list(path))
        return fail(fmt_part_issue(part, "페인트 획은 핸들이 없는 열린 점 목록이어야 한다"));
    FreehandSpec spec;
    spec.tool = TRY(read_tool(resources, part));
    // Only positions are kept, which loses nothing because is_point_list has ruled out handles.
    for (const PathPoint& point : path.points) spec.points.push_back(point.pos);
    TRY(read_part_props(part, {{"opacity", &spec.opacity}, {"width", &spec.width}}));
    return spec;
}

}  // namespace stage
