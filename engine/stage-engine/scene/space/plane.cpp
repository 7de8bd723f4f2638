/*
 * Projects a layer's rectangle through a camera and finds out which pixels that involves.
 * project_layer_plane yields the visible polygon and a matrix from the layer to the screen,
 * project_picture narrows this to the area worth drawing, and seen_part_of_plane goes back from
 * that area to the part of the layer it needs. Numbers out of range are errors, while a plane that
 * is edge-on or outside the clipping planes is a normal result without points.
 */
#include "stage-engine/scene/space/plane.h"

#include <algorithm>
#include <cmath>

#include "curve/measure.h"
#include "stage-3d/projection.h"
#include "stage-engine/error.h"
#include "stage-engine/scene/bounds.h"
#include "stage-sim/vec.h"

namespace stage {

namespace {

// A plane in front of the camera. The point (u, v) is at u · along_u + v · along_v + corner.
struct Plane {
    // In camera space: along_u and along_v are the steps for one unit of u and v, and corner is
    // the point where both are 0.
    Vec3 along_u, along_v, corner;

    Vec3 at(double u, double v) const { return along_u * u + along_v * v + corner; }
    // This is 0 if the plane is seen edge-on.
    double volume() const { return dot(cross(along_u, along_v), corner); }
};

Plane plane_of(const CameraProjection& view, Point corner) {
    // The first two columns tell how camera coordinates change with the layer's x and y. The third
    // isn't needed, as a flat layer has z = 0.
    const Matrix3& m = view.matrix;
    return {
        {m[0][0], m[1][0], m[2][0]}, {m[0][1], m[1][1], m[2][1]}, view.to_camera({corner.x, corner.y, 0})};
}

// Maps (u, v, 1) to x and y times the depth, and the depth itself, so the perspective comes from
// dividing by the last row. With zoom 1000, centre 960 and a point at camera x 100 and depth 500,
// the first row gives 580000, and 580000 / 500 = 1160.
PerspectiveMatrix screen_matrix(const CameraProjection& view, const Plane& plane) {
    const Vec3 columns[] = {plane.along_u, plane.along_v, plane.corner};
    PerspectiveMatrix matrix;
    for (int i = 0; i < 3; ++i) {
        matrix[0][i] = view.camera.zoom * columns[i].x + view.center.x * columns[i].z;
        matrix[1][i] = view.camera.zoom * columns[i].y + view.center.y * columns[i].z;
        matrix[2][i] = columns[i].z;
    }
    return matrix;
}

// The part of the layer's rectangle between the camera's clipping planes: u, v and depth for each corner.
std::vector<Vec3> visible_part(const CameraProjection& view, const Plane& plane, FrameSize size) {
    const double w = size.width, h = size.height;
    std::vector<Vec3> corners;
    for (const Point& uv : {Point{0, 0}, Point{w, 0}, Point{w, h}, Point{0, h}})
        corners.push_back({uv.x, uv.y, plane.at(uv.x, uv.y).z});
    // First keeps what lies beyond the near plane, then what lies before the far one. New corners
    // get their u and v by interpolation, which is exact because depth is linear across the plane.
    return clip_polygon_at_depth(clip_polygon_at_depth(corners, true, view.camera.near), false,
                                 view.camera.far);
}

// Tells whether the points enclose an area instead of just forming a line.
Result<bool, EngineError> has_area(std::span<const PlanePoint> points) {
    // Needs at least two points; the caller passes three or more.
    const Point first = {points[0].x, points[0].y};
    std::vector<Point> others;
    for (const PlanePoint& p : points.subspan(1)) others.push_back({p.x, p.y});
    const Point farthest = *std::ranges::max_element(others, {}, [&](Point p) { return distance(first, p); });
    const double scale = distance(first, farthest);
    if (!std::isfinite(scale)) return invalid("투영 길이 계산 범위를 넘었다");
    // Testing the scale first avoids dividing by 0 when all points coincide.
    return scale > 0 && !are_points_collinear(others, (farthest - first) * (1 / scale), first, scale);
}

// Applies a transform after the projection, to the points and the matrix alike so that they keep
// agreeing. The u, v and depth of the points stay as they are.
PlaneProjection moved(PlaneProjection projection, const Affine& by) {
    for (PlanePoint& p : projection.points) {
        const Point to = by * Point{p.x, p.y};
        p.x = to.x, p.y = to.y;
    }
    PerspectiveMatrix& m = projection.matrix;
    for (int i = 0; i < 3; ++i) {
        const double x = m[0][i], y = m[1][i], w = m[2][i];
        // The rows are still multiplied by the depth, so the shift must be too: moving 580000 at
        // depth 500 by 40 gives 600000, and 600000 / 500 = 1200 = 1160 + 40.
        m[0][i] = by.a * x + by.c * y + by.e * w;
        m[1][i] = by.b * x + by.d * y + by.f * w;
    }
    return projection;
}

Box box_of(const PixelRect& rect) {
    return {{double(rect.x), double(rect.y)}, {double(rect.right()), double(rect.bottom())}};
}

// The part of the projection that may reach the canvas, including soft edges.
Box seen_area(const Affine& to_canvas, const Box& canvas) {
    // Keeps the bounds within what int32_t can hold, since project_picture converts them to whole
    // pixels.
    constexpr double far = 1 << 30;
    const auto& [low, high] = canvas;
    const Affine back = inverse(to_canvas);
    Box seen;
    for (const Point at : {low, Point{high.x, low.y}, high, Point{low.x, high.y}}) seen.add(back * at);
    return {{std::max(seen.min.x - 1, -far), std::max(seen.min.y - 1, -far)},
            {std::min(seen.max.x + 1, far), std::min(seen.max.y + 1, far)}};
}

// A layer that is shown much smaller is drawn smaller too, so that no picture grows without bounds.
double texel_of_plane(FrameSize canvas, Point size) {
    // A whole number of at least 1. On a canvas of 1920 × 1080, a size of 10000 × 2000 gives
    // ceil(10000 / 5760) = 2 and ceil(2000 / 3240) = 1, so the texel is 2.
    return std::max(
        {1.0, std::ceil(size.x / (3.0 * canvas.width)), std::ceil(size.y / (3.0 * canvas.height))});
}

}  // namespace

Result<PlaneProjection, EngineError> project_layer_plane(const std::optional<CameraSpec>& camera,
                                                         FrameSize canvas, const PixelRect& layer,
                                                         const Transform3DValues& placement) {
    if (layer.empty()) return invalid("레이어 크기가 0이다");
    const CameraProjection view =
        TRY(build_camera_projection(canvas.width, canvas.height,
                                    camera.value_or(default_camera(canvas.width, canvas.height)), placement));
    // u and v start at the corner of the given rectangle, not at the layer's origin.
    const Plane plane = plane_of(view, {double(layer.x), double(layer.y)});
    // An infinite or NaN component in any of the three vectors carries through to the volume, so
    // this one test covers them all.
    if (!std::isfinite(plane.volume())) return invalid("평면 투영 계산 범위를 넘었다");
    const std::vector<Vec3> corners = visible_part(view, plane, {layer.width, layer.height});
    if (plane.volume() == 0 || corners.size() < 3) return PlaneProjection();

    PlaneProjection projection = {.points = {}, .matrix = screen_matrix(view, plane)};
    for (const Vec3& corner : corners) {
        Vec3 seen = plane.at(corner.x, corner.y);
        // Uses the depth from clipping instead of the recomputed one, so that a corner cut at a
        // clipping plane keeps exactly that plane's depth.
        seen.z = corner.z;
        const Point screen = view.to_screen(seen);
        if (!is_finite(screen)) return invalid("화면 좌표 계산 범위를 넘었다");
        projection.points.push_back({corner.x, corner.y, screen.x, screen.y, corner.z});
    }
    // The polygon can still collapse to a line once it is on the screen.
    if (!TRY(has_area(projection.points))) return PlaneProjection();
    return projection;
}

Result<DrawnPlane, EngineError> project_picture(const LayerPlane& plane, const PixelRect& picture,
                                                const Affine& to_canvas, const PixelRect& canvas) {
    const auto& view = plane.view;
    DrawnPlane drawn = {
        .projection = view ? TRY(project_layer_plane(view->camera, view->canvas, picture, view->placement))
                           : moved(plane.projection, to_canvas),
        .area = {}};
    Box covered;
    for (const PlanePoint& p : drawn.projection.points) covered.add(Point{p.x, p.y});
    // Both boxes must use the same coordinates: with a view the projection isn't on the canvas
    // yet, so the canvas is brought back to it.
    const Box seen = view ? seen_area(to_canvas, box_of(canvas)) : box_of(canvas);
    const Box shown = {{std::max(covered.min.x, seen.min.x), std::max(covered.min.y, seen.min.y)},
                       {std::min(covered.max.x, seen.max.x), std::min(covered.max.y, seen.max.y)}};
    const double texel = view ? texel_of_plane(view->canvas, shown.max - shown.min) : 1;
    const Point from = {std::floor(shown.min.x / texel), std::floor(shown.min.y / texel)};
    const Point to = {std::ceil(shown.max.x / texel), std::ceil(shown.max.y / texel)};
    // Written as a negation so that NaN also ends here, with an empty area.
    if (!(from.x < to.x && from.y < to.y)) return drawn;
    drawn.area = {int32_t(from.x), int32_t(from.y), uint32_t(to.x - from.x), uint32_t(to.y - from.y)};
    drawn.texel = texel;
    // Scales first, then shifts, so the area's corner becomes (0, 0). With texel 2, a span from
    // 101 to 205 covers texels 50 to 103, and x = 101 ends up at 50.5 - 50 = 0.5.
    drawn.projection =
        moved(std::move(drawn.projection), Affine::translate(-from) * Affine::scale(1 / texel, 1 / texel));
    return drawn;
}

std::optional<PixelRect> seen_part_of_plane(const LayerPlane& plane, FrameSize layer, const Affine& to_canvas,
                                            const PixelRect& canvas) {
    const auto seen = project_picture(plane, {0, 0, layer.width, layer.height}, to_canvas, canvas);
    // A failure means that the part can't be told, whereas an empty rectangle means that the
    // canvas shows nothing of the layer.
    if (!seen) return std::nullopt;
    if (seen->area.empty()) return PixelRect();
    const auto back = invert_perspective(seen->projection.matrix);
    if (!back) return std::nullopt;

    // Cuts off what lies more than a pixel beyond each side of the picture. The first cut also swaps x and y,
    // since polygons are cut at a depth.
    std::vector<Vec3> outline;
    // Stored as (y, 0, x), because clipping works on the third value.
    for (const PlanePoint& p : seen->projection.points) outline.push_back({p.y, 0, p.x});
    // For a side of 53, this keeps everything from -1 to 54.
    const auto cut = [&](double side) {
        outline = clip_polygon_at_depth(clip_polygon_at_depth(outline, true, -1), false, side + 1);
    };
    cut(seen->area.width);
    // Swaps the two, so the next cut works on y. Afterwards x is in `x` and y is in `z`.
    for (Vec3& p : outline) p = {p.z, 0, p.x};
    cut(seen->area.height);

    Box part;
    // Corners that can't be projected back are left out.
    for (const Vec3& p : outline)
        if (const auto at = project(*back, {p.x, p.z})) part.add(*at);
    if (part.empty()) return std::nullopt;
    const double w = layer.width, h = layer.height;
    // Two pixels of margin, held inside the layer. In a layer 100 wide, 10.4 to 50.2 becomes 8 to
    // 53, which is 45 pixels. A part wholly past the right edge still gives the last pixel, 99 to
    // 100.
    const auto low = [](double v, double size) { return std::clamp(std::floor(v) - 2, 0.0, size - 1); };
    const auto high = [](double v, double size) { return std::clamp(std::ceil(v) + 2, 1.0, size); };
    const double x = low(part.min.x, w), y = low(part.min.y, h);
    return PixelRect{int32_t(x), int32_t(y), uint32_t(std::max(high(part.max.x, w) - x, 1.0)),
                     uint32_t(std::max(high(part.max.y, h) - y, 1.0))};
}

}  // namespace stage
