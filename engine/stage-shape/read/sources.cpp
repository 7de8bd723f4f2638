// Reads the parts that paths come from.
#include "curve/flatten.h"
#include "stage-kinds/shapes.h"
#include "stage-shape/read/reader.h"

namespace stage {

namespace {

using Geometry = decltype(PathSource::geometry);
using Read = Result<Geometry, ShapeError>;

// Pairs each property name with the field that receives it, as do the other readers here that call
// read_part_props; read_path_source reaches it through the sources table.
Read read_rect(const PartResources&, const PartNode& part) {
    source::Rect rect;
    TRY(read_part_props(part, {{"center", &rect.center},
                               {"width", &rect.width},
                               {"height", &rect.height},
                               {"corners.tl", &rect.corners.tl},
                               {"corners.tr", &rect.corners.tr},
                               {"corners.br", &rect.corners.br},
                               {"corners.bl", &rect.corners.bl},
                               {"smoothing", &rect.smoothing}}));
    return rect;
}

Read read_ellipse(const PartResources&, const PartNode& part) {
    source::Ellipse ellipse;
    TRY(read_part_props(part, {{"center", &ellipse.center},
                               {"radius", &ellipse.radius},
                               {"arc.start", &ellipse.start},
                               {"arc.sweep", &ellipse.sweep},
                               {"arc.inner", &ellipse.inner}}));
    return ellipse;
}

Read read_polygon(const PartResources&, const PartNode& part) {
    source::Polygon polygon;
    TRY(read_part_props(part, {{"center", &polygon.center},
                               {"points", &polygon.points},
                               {"radius", &polygon.radius},
                               {"rotation", &polygon.rotation}}));
    return polygon;
}

// A star is a Polygon whose inner radius is set. emplace() fills the optional so that there is a
// field to point to, while read_polygon leaves inner as it was.
Read read_star(const PartResources&, const PartNode& part) {
    source::Polygon star;
    TRY(read_part_props(part, {{"center", &star.center},
                               {"points", &star.points},
                               {"outer", &star.radius},
                               {"inner", &star.inner.emplace()},
                               {"rotation", &star.rotation}}));
    return star;
}

Read read_bezier(const PartResources&, const PartNode& part) {
    const PathValue& path = *TRY(part_prop_path(part));
    // Both limits are allowed values: two points pass, one fails.
    if (path.points.size() < 2 || path.points.size() > max_path_elements)
        return fail(fmt_part_issue(part, "베지어 정점 수"));
    return path;
}

// The path is computed beforehand and found by part ID. Its point count and closed flag must match
// the part's settings, which catches a path computed from other ones; smooth, x and y are not
// compared.
Read read_expression(const PartResources& resources, const PartNode& part) {
    const auto path = resources.expression_paths.find(part.id);
    if (path == resources.expression_paths.end()) return fail(fmt_part_issue(part, "계산된 식 경로가 없다"));
    const ExpressionPathSettings settings = TRY(read_expression_path(part));
    if (path->second.points.size() != settings.samples || path->second.closed != settings.closed)
        return fail(fmt_part_issue(part, "식 경로 표본 수 또는 닫힘 불일치"));
    return path->second;
}

// is_path_source and read_path_source both search this table, so they agree on what a source is. A
// new kind of source needs a row here.
constexpr struct {
    std::string_view kind;
    Read (*read)(const PartResources& resources, const PartNode& part);
} sources[] = {
    {"shape_rect", read_rect}, {"shape_ellipse", read_ellipse}, {"shape_polygon", read_polygon},
    {"shape_star", read_star}, {"shape_bezier", read_bezier},   {"shape_expression", read_expression},
};

// Accepts at most one enabled child, a shape_transform. Testing transform first makes a second one
// fail, as an error of that second child.
Result<Affine, ShapeError> read_source_transform(const PartNode& part) {
    std::optional<Affine> transform;
    for (const PartNode& child : enabled_children(part)) {
        if (transform || child.kind != "shape_transform") return fail(unwanted_child(part, child));
        transform = TRY(read_part_transform(child));
    }
    return transform.value_or(Affine{});
}

}  // namespace

bool is_path_source(std::string_view kind) {
    return std::ranges::any_of(sources, [&](const auto& source) { return source.kind == kind; });
}

// Finds the row for the kind, then reads the geometry, the transform child and the reverse flag;
// the first failure ends the read.
Result<PathSource, ShapeError> read_path_source(const PartResources& resources, const PartNode& part) {
    for (const auto& source : sources) {
        if (source.kind != part.kind) continue;
        PathSource result;
        result.geometry = TRY(source.read(resources, part));
        result.transform = TRY(read_source_transform(part));
        result.reverse = TRY(part_prop_bool(part, "reverse"));
        return result;
    }
    return fail(fmt_part_issue(part, "경로 원천이 아니다"));
}

// The kind is tested first because the function can be called from outside this namespace block
// with any part.
Result<ExpressionPathSettings, ShapeError> read_expression_path(const PartNode& part) {
    if (part.kind != "shape_expression") return fail(fmt_part_issue(part, "식 경로 부품이 아니다"));
    ExpressionPathSettings settings;
    TRY(read_part_props(
        part, {{"samples", &settings.samples}, {"closed", &settings.closed}, {"smooth", &settings.smooth}}));
    // A closed path needs three samples and an open one two, so two samples with closed set fail.
    if (settings.samples < (settings.closed ? 3 : 2) || settings.samples > max_expression_samples)
        return fail(fmt_part_issue(part, "식 경로 표본 수"));
    // The expressions are passed on as text and are not parsed here.
    settings.x = TRY(part_prop_text(part, "x"));
    settings.y = TRY(part_prop_text(part, "y"));
    return settings;
}

}  // namespace stage
