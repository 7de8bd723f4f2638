#include "stage-engine/scene/space/plane.h"

#include <algorithm>

#include "curve/measure.h"
#include "stage-3d/projection.h"
#include "stage-engine/error.h"
#include "stage-sim/vec.h"

namespace stage {

namespace {

// A plane in front of the camera. The point (u, v) is at u · along_u + v · along_v + corner.
struct Plane {
    Vec3 along_u, along_v, corner;

    Vec3 at(double u, double v) const { return along_u * u + along_v * v + corner; }
    // This is 0 if the plane is seen edge-on.
    double volume() const { return dot(cross(along_u, along_v), corner); }
};

Plane plane_of(const CameraProjection& view, Point corner) {
    const Matrix3& m = view.matrix;
    return {
        {m[0][0], m[1][0], m[2][0]}, {m[0][1], m[1][1], m[2][1]}, view.to_camera({corner.x, corner.y, 0})};
}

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
    return clip_polygon_at_depth(clip_polygon_at_depth(corners, true, view.camera.near), false,
                                 view.camera.far);
}

// Tells whether the points enclose an area instead of just forming a line.
Result<bool, EngineError> has_area(std::span<const PlanePoint> points) {
    const Point first = {points[0].x, points[0].y};
    std::vector<Point> others;
    for (const PlanePoint& p : points.subspan(1)) others.push_back({p.x, p.y});
    const Point farthest = *std::ranges::max_element(others, {}, [&](Point p) { return distance(first, p); });
    const double scale = distance(first, farthest);
    if (!std::isfinite(scale)) return invalid("투영 길이 계산 범위를 넘었다");
    return scale > 0 && !are_points_collinear(others, (farthest - first) * (1 / scale), first, scale);
}

PlaneProjection moved(PlaneProjection projection, const Affine& by) {
    for (PlanePoint& p : projection.points) {
        const Point to = by * Point{p.x, p.y};
        p.x = to.x, p.y = to.y;
    }
    PerspectiveMatrix& m = projection.matrix;
    for (int i = 0; i < 3; ++i) {
        const double x = m[0][i], y = m[1][i], w = m[2][i];
        m[0][i] = by.a * x + by.c * y + by.e * w;
        m[1][i] = by.b * x + by.d * y + by.f * w;
    }
    return projection;
}

Box box_of(const PixelRect& rect) {
    return {{double(rect.x), double(rect.y)}, {double(rect.right()), double(rect.bottom())}};
}

// The part of the projection that may reach the canvas, including soft edges. Limited to one extra canvas on
// each side, so that no picture grows without bounds.
Box seen_area(FrameSize size, const Affine& to_canvas, const Box& canvas) {
    const auto& [low, high] = canvas;
    const Affine back = inverse(to_canvas);
    Box seen;
    for (const Point at : {low, Point{high.x, low.y}, high, Point{low.x, high.y}}) seen.add(back * at);
    const double w = size.width, h = size.height;
    return {{std::max(seen.min.x - 1, -w), std::max(seen.min.y - 1, -h)},
            {std::min(seen.max.x + 1, 2 * w), std::min(seen.max.y + 1, 2 * h)}};
}

}  // namespace

Result<PlaneProjection, EngineError> project_layer_plane(const std::optional<CameraSpec>& camera,
                                                         FrameSize canvas, const PixelRect& layer,
                                                         const Transform3DValues& placement) {
    if (layer.empty()) return invalid("레이어 크기가 0이다");
    const CameraProjection view =
        TRY(build_camera_projection(canvas.width, canvas.height,
                                    camera.value_or(default_camera(canvas.width, canvas.height)), placement));
    const Plane plane = plane_of(view, {double(layer.x), double(layer.y)});
    if (!std::isfinite(plane.volume())) return invalid("평면 투영 계산 범위를 넘었다");
    const std::vector<Vec3> corners = visible_part(view, plane, {layer.width, layer.height});
    if (plane.volume() == 0 || corners.size() < 3) return PlaneProjection();

    PlaneProjection projection = {.points = {}, .matrix = screen_matrix(view, plane)};
    for (const Vec3& corner : corners) {
        Vec3 seen = plane.at(corner.x, corner.y);
        seen.z = corner.z;
        const Point screen = view.to_screen(seen);
        if (!is_finite(screen)) return invalid("화면 좌표 계산 범위를 넘었다");
        projection.points.push_back({corner.x, corner.y, screen.x, screen.y, corner.z});
    }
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
    const Box seen = view ? seen_area(view->canvas, to_canvas, box_of(canvas)) : box_of(canvas);
    const Point from = {std::floor(std::max(covered.min.x, seen.min.x)),
                        std::floor(std::max(covered.min.y, seen.min.y))};
    const Point to = {std::ceil(std::min(covered.max.x, seen.max.x)),
                      std::ceil(std::min(covered.max.y, seen.max.y))};
    if (!(from.x < to.x && from.y < to.y)) return drawn;
    drawn.area = {int32_t(from.x), int32_t(from.y), uint32_t(to.x - from.x), uint32_t(to.y - from.y)};
    drawn.projection = moved(std::move(drawn.projection), Affine::translate(-from));
    return drawn;
}

}  // namespace stage
