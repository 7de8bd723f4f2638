/*
 * Draws meshes and freehand strokes by adding items to an output list. A mesh is turned into
 * pixels first and then added as a rectangle filled with that picture. A freehand stroke becomes a
 * paint and a path, which go through build_shape_paint like those of other shapes. Cloning also
 * pushes a clip before the paint, and that clip has to be popped after it.
 */
#include "stage-shape/draw/items.h"

#include <algorithm>

#include "base/match.h"
#include "curve/flatten.h"
#include "curve/rect.h"
#include "stage-shape/draw/paint.h"
#include "stage-shape/mesh/mesh.h"

namespace stage {

Result<void, ShapeError> draw_mesh_item(ShapeDrawOutput& output, const MeshSpec& mesh,
                                        const Affine& transform) {
    // The transform is used up here, so the item below gets none. The pixel total lives in the
    // output and carries over from one mesh to the next.
    const std::optional<MeshPicture> drawn = TRY(draw_mesh(mesh, transform, output.mesh_pixel_total));
    if (!drawn) return {};
    const auto& [picture, x, y] = *drawn;
    ShapeItem item;
    // A 4 by 4 picture at (10, 20) covers (10, 20) to (14, 24). The brush is moved by the same
    // amount to line up with it.
    item.path = rect_path({x, y}, {x + picture.width, y + picture.height});
    item.brush = ImageBrush{picture.pixels, picture.width, picture.height, ImageMode::Pad};
    item.brush_transform = Affine::translate({x, y});
    output.items.push_back(std::make_shared<const ShapeItem>(std::move(item)));
    return {};
}

// ---- Paint strokes

namespace {

constexpr double max_width = 10'000'000;

// Places the picture under the stroke so that its source point is at the stroke's first point.
Result<PaintSpec, ShapeError> clone_paint(ShapeDrawOutput& output, const freehand::Clone& tool, Point first,
                                          const Affine& transform) {
    if (!is_finite(tool.source)) return fail("복제 원본 좌표");
    const ShapePicture& picture = tool.picture;
    PaintSpec paint;
    paint.brush = ImageBrush{picture.pixels, picture.width, picture.height, ImageMode::Pad};
    // With the source at (30, 40) and the first point at (100, 50), the picture moves by (70, 10).
    paint.brush_transform = Affine::translate(first - tool.source);
    // Keeps the stroke from painting beyond the picture's edges. draw_freehand_item pops this
    // clip.
    push_clip_item(output, rect_path({0, 0}, {double(picture.width), double(picture.height)}),
                   transform * paint.brush_transform, FillRule::NonZero, false);
    return paint;
}

// Returns a line through the points, or a dot if they are all the same.
Result<Path, ShapeError> freehand_path(const FreehandSpec& spec, PaintSpec& paint) {
    const std::vector<Point>& points = spec.points;
    // Also true for a single point. The dot is filled, so paint.stroke stays unset; a width of 10
    // gives a radius of 5.
    if (std::ranges::all_of(points, [&](Point p) { return p == points[0]; })) {
        const double radius = spec.width / 2;
        return build_shape_source_path({source::Ellipse{points[0], {radius, radius}}});
    }
    paint.stroke = StrokeSpec{{.width = spec.width, .join = Join::Round, .cap = Cap::Round}};
    Path path;
    path.move_to(points[0]);
    // Skips points equal to the one before, including the first, which move_to has already added.
    for (const Point& p : points)
        if (p != path.points.back()) path.line_to(p);
    return path;
}

}  // namespace

Result<void, ShapeError> draw_freehand_item(ShapeDrawOutput& output, const FreehandSpec& spec,
                                            const Affine& transform) {
    const std::vector<Point>& points = spec.points;
    // Must come before the match, which reads points[0]. The negated width test also refuses NaN.
    if (points.empty() || points.size() > max_path_elements || !(spec.width > 0 && spec.width <= max_width) ||
        !std::ranges::all_of(points, [](Point p) { return is_finite(p); }))
        return fail("자유 획의 점 또는 굵기");
    using Paint = Result<PaintSpec, ShapeError>;
    PaintSpec paint = TRY(match(
        spec.tool,
        [](const freehand::Brush& tool) -> Paint {
            return PaintSpec{.brush = tool.brush, .srgb_interpolation = tool.srgb_interpolation};
        },
        [&](const freehand::Clone& tool) -> Paint { return clone_paint(output, tool, points[0], transform); },
        [](const freehand::Erase&) -> Paint {
            return PaintSpec{.brush = Rgba{1, 1, 1, 1}, .blend = PaintBlend::Erase};
        }));
    paint.opacity = float(spec.opacity);
    const Path path = TRY(freehand_path(spec, paint));
    TRY(build_shape_paint(output, path, paint, transform, nullptr));
    // Closes the clip from clone_paint; the other tools push none.
    push_pop_items(output, std::holds_alternative<freehand::Clone>(spec.tool) ? 1 : 0);
    return {};
}

}  // namespace stage
