/*
 * Works out where a flat layer in space lands on the canvas. The layer becomes a plane in camera
 * coordinates, its rectangle is clipped between the near and far depths, and the remaining corners
 * are taken to the screen, along with a matrix for the places between them. A plane that shows no
 * area gives an empty projection, while numbers that are not finite give an error. For a picture,
 * the result is then limited to whole pixels and moved to an origin of its own.
 */
#include "stage-engine/scene/plane.h"

#include <algorithm>

#include "curve/measure.h"
#include "stage-3d/projection.h"
#include "stage-engine/error.h"
#include "stage-sim/vec.h"

namespace stage {

namespace {

// A plane in front of the camera: the place of (u, v) is u · along_u + v · along_v + corner.
struct Plane {
    Vec3 along_u, along_v, corner;

    Vec3 at(double u, double v) const { return along_u * u + along_v * v + corner; }
    // 0 when it is seen edge-on.
    double volume() const { return dot(cross(along_u, along_v), corner); }
};

// The first two columns of the matrix are the steps in camera space for one pixel in u and in v.
// `corner` only shifts the plane.
Plane plane_of(const CameraProjection& view, Point corner) {
    const Matrix3& m = view.matrix;
    return {
        {m[0][0], m[1][0], m[2][0]}, {m[0][1], m[1][1], m[2][1]}, view.to_camera({corner.x, corner.y, 0})};
}

// Takes (u, v, 1) to screen coordinates multiplied by depth, with the depth itself in the last
// row. With zoom 100 and center 50, a place at x 2 and depth 4 gives 100 · 2 + 50 · 4 = 400, and
// 400 / 4 = 100 on the screen.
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

// The layer's rectangle between the camera's clipping planes: u, v and the depth of each corner.
std::vector<Vec3> visible_part(const CameraProjection& view, const Plane& plane, FrameSize size) {
    const double w = size.width, h = size.height;
    std::vector<Vec3> corners;
    // Depth is linear in u and v, so it can be interpolated along with them where an edge is cut.
    for (const Point& uv : {Point{0, 0}, Point{w, 0}, Point{w, h}, Point{0, h}})
        corners.push_back({uv.x, uv.y, plane.at(uv.x, uv.y).z});
    return clip_polygon_at_depth(clip_polygon_at_depth(corners, true, view.camera.near), false,
                                 view.camera.far);
}

// Whether the points enclose an area, and not just a line.
Result<bool, EngineError> has_area(std::span<const PlanePoint> points) {
    // Needs at least two points, since the farthest of the others is read without a check. The
    // caller passes three or more.
    const Point first = {points[0].x, points[0].y};
    std::vector<Point> others;
    for (const PlanePoint& p : points.subspan(1)) others.push_back({p.x, p.y});
    const Point farthest = *std::ranges::max_element(others, {}, [&](Point p) { return distance(first, p); });
    const double scale = distance(first, farthest);
    if (!std::isfinite(scale)) return invalid("투영 길이 계산 범위를 넘었다");
    return scale > 0 && !check_points_collinear(others, (farthest - first) * (1 / scale), first, scale);
}

}  // namespace

Result<PlaneProjection, EngineError> project_layer_plane(const std::optional<CameraSpec>& camera,
                                                         FrameSize canvas, const PixelRect& layer,
                                                         const Transform3DValues& placement) {
    if (layer.empty()) return invalid("레이어 크기가 0이다");
    const CameraProjection view =
        TRY(build_camera_projection(canvas.width, canvas.height,
                                    camera.value_or(default_camera(canvas.width, canvas.height)), placement));
    // From here on, u and v count from the corner of `layer`, not from the origin of the content.
    const Plane plane = plane_of(view, {double(layer.x), double(layer.y)});
    // Must come before the comparison with 0, which NaN would fail, so that the plane would count
    // as visible.
    if (!std::isfinite(plane.volume())) return invalid("평면 투영 계산 범위를 넘었다");
    const std::vector<Vec3> corners = visible_part(view, plane, {layer.width, layer.height});
    if (plane.volume() == 0 || corners.size() < 3) return PlaneProjection();

    PlaneProjection projection = {.points = {}, .matrix = screen_matrix(view, plane)};
    for (const Vec3& corner : corners) {
        Vec3 seen = plane.at(corner.x, corner.y);
        // Keeps the depth from the clipping. Computing it again could round it to the wrong side
        // of a clipping plane.
        seen.z = corner.z;
        const Point screen = view.to_screen(seen);
        if (!is_finite(screen)) return invalid("화면 좌표 계산 범위를 넘었다");
        projection.points.push_back({corner.x, corner.y, screen.x, screen.y, corner.z});
    }
    if (!TRY(has_area(projection.points))) return PlaneProjection();
    return projection;
}

Result<DrawnPlane, EngineError> project_picture(const LayerPlane& plane, const PixelRect& picture) {
    DrawnPlane drawn = {
        .projection = TRY(project_layer_plane(plane.camera, plane.canvas, picture, plane.placement)),
        .area = {}};
    Box covered;
    for (const PlanePoint& p : drawn.projection.points) covered.add(Point{p.x, p.y});
    // Rounds outwards to keep pixels that are only partly covered: 3.2 to 7.5 becomes 3 to 8,
    // which is 5 pixels wide.
    const Point from = {std::floor(std::max(covered.min.x, plane.seen_min.x)),
                        std::floor(std::max(covered.min.y, plane.seen_min.y))};
    const Point to = {std::ceil(std::min(covered.max.x, plane.seen_max.x)),
                      std::ceil(std::min(covered.max.y, plane.seen_max.y))};
    if (!(from.x < to.x && from.y < to.y)) return drawn;
    drawn.area = {int32_t(from.x), int32_t(from.y), uint32_t(to.x - from.x), uint32_t(to.y - from.y)};
    for (PlanePoint& p : drawn.projection.points) p.x -= from.x, p.y -= from.y;
    for (int i = 0; i < 3; ++i) {
        // The shift is multiplied by the depth because the row is divided by it later. With depth
        // 2, 60 stands for 30; moved by 10 it becomes 60 - 10 · 2 = 40, which stands for 20.
        drawn.projection.matrix[0][i] -= from.x * drawn.projection.matrix[2][i];
        drawn.projection.matrix[1][i] -= from.y * drawn.projection.matrix[2][i];
    }
    return drawn;
}

}  // namespace stage
