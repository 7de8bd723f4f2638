/*
 * Builds the matrix and offset that take a point of a layer into the camera's space, and provides
 * the geometry used around it. Building first refuses bad sizes, values that are not finite and
 * lens values out of range, so the later steps only have to catch overflow and a missing view
 * direction. The camera's rotation is combined with the layer's rotation, then its scale, then its
 * anchor, and that order matters. Clipping and the collinearity test are independent of the
 * camera.
 */
#include "stage-3d/projection.h"

#include <cmath>
#include <numbers>

namespace stage {
namespace {

constexpr Matrix3 identity = {{{1, 0, 0}, {0, 1, 0}, {0, 0, 1}}};

bool is_finite(Vec3 v) {
    return std::isfinite(v.x) && std::isfinite(v.y) && std::isfinite(v.z);
}

bool lens_in_range(const CameraSpec& camera) {
    // Comparisons with NaN are false, so these ranges also refuse NaN and infinity.
    auto distance = [](double v) { return v >= 1e-6 && v <= 1e12; };
    auto amount = [](double v) { return v >= 0 && v <= 1e12; };
    return distance(camera.zoom) && distance(camera.near) && distance(camera.far) &&
           distance(camera.focus_distance) && camera.near < camera.far && amount(camera.aperture) &&
           amount(camera.blur);
}

bool all_finite(const CameraSpec& camera, const Transform3DValues& transform) {
    for (Vec3 v : {camera.position, camera.orientation, camera.rotation, transform.position, transform.anchor,
                   transform.scale, transform.orientation, transform.rotation})
        if (!is_finite(v)) return false;
    // A one-node camera never reads its target, so a bad value there is no reason to fail.
    return camera.type == CameraType::OneNode || is_finite(camera.target);
}

Matrix3 transposed(const Matrix3& m) {
    Matrix3 t;
    for (int i = 0; i < 3; ++i)
        for (int k = 0; k < 3; ++k) t[i][k] = m[k][i];
    return t;
}

Vec3 cross(Vec3 a, Vec3 b) {
    return {a.y * b.z - a.z * b.y, a.z * b.x - a.x * b.z, a.x * b.y - a.y * b.x};
}

// Rotates directions in the world to directions seen from the camera.
Result<Matrix3, ThreeDError> camera_rotation(const CameraSpec& camera) {
    // The transpose of a rotation is its inverse: when the camera turns one way, the world turns
    // the other way.
    const Matrix3 turned = transposed(
        mul_matrix3(euler_rotation_matrix(camera.rotation), euler_rotation_matrix(camera.orientation)));
    if (camera.type == CameraType::OneNode) return turned;
    const Vec3 ahead = TRY(normalize_look_direction(camera.target - camera.position));
    Vec3 right = {1, 0, 0};  // if it looks straight up or down
    // This is level and at right angles to the view. Looking along (0, 0, 1) gives right (1, 0, 0)
    // and down (0, 1, 0), the axes of the screen.
    if (ahead.x != 0 || ahead.z != 0) right = TRY(normalize_look_direction({ahead.z, 0, -ahead.x}));
    const Vec3 down = cross(ahead, right);
    // Each row picks out one coordinate by a dot product. The aim at the target is applied first,
    // then the camera's own turns.
    return mul_matrix3(
        turned, {{{right.x, right.y, right.z}, {down.x, down.y, down.z}, {ahead.x, ahead.y, ahead.z}}});
}

}  // namespace

Matrix3 mul_matrix3(const Matrix3& a, const Matrix3& b) {
    Matrix3 product;
    for (int i = 0; i < 3; ++i)
        for (int k = 0; k < 3; ++k) product[i][k] = a[i][0] * b[0][k] + a[i][1] * b[1][k] + a[i][2] * b[2][k];
    return product;
}

bool is_identity_matrix3(const Matrix3& m) {
    return m == identity;
}

Matrix3 euler_rotation_matrix(Vec3 angles) {
    constexpr double radians = std::numbers::pi / 180;
    const double sx = std::sin(angles.x * radians), cx = std::cos(angles.x * radians);
    const double sy = std::sin(angles.y * radians), cy = std::cos(angles.y * radians);
    const double sz = std::sin(angles.z * radians), cz = std::cos(angles.z * radians);
    return mul_matrix3(
        mul_matrix3({{{1, 0, 0}, {0, cx, -sx}, {0, sx, cx}}}, {{{cy, 0, sy}, {0, 1, 0}, {-sy, 0, cy}}}),
        {{{cz, -sz, 0}, {sz, cz, 0}, {0, 0, 1}}});
}

CameraSpec default_camera(uint32_t width, uint32_t height) {
    const double zoom = double(width) * 50 / 36;  // a 50 mm lens on 36 mm film
    CameraSpec camera;
    camera.type = CameraType::TwoNode;
    camera.target = {width / 2.0, height / 2.0, 0};
    camera.position = {width / 2.0, height / 2.0, -zoom};
    camera.zoom = camera.focus_distance = zoom;
    return camera;
}

Result<Vec3, ThreeDError> normalize_look_direction(Vec3 direction) {
    // hypot avoids squaring large components, which could overflow although the length itself
    // fits.
    const double length = std::hypot(std::hypot(direction.x, direction.y), direction.z);
    if (!(length > 0) || !std::isfinite(length)) return three_d_fail("카메라 시선 방향을 정할 수 없다");
    return Vec3{direction.x / length, direction.y / length, direction.z / length};
}

Result<CameraProjection, ThreeDError> build_camera_projection(uint32_t width, uint32_t height,
                                                              const CameraSpec& camera,
                                                              const Transform3DValues& transform) {
    if (width == 0 || height == 0) return three_d_fail("화면 크기가 0이다");
    if (!all_finite(camera, transform)) return three_d_fail("카메라나 변형 값이 유한하지 않다");
    if (!lens_in_range(camera)) return three_d_fail("줌, 잘림 거리 또는 피사계 심도 범위가 잘못됐다");

    CameraProjection made;
    made.camera = camera;
    made.center = {width / 2.0, height / 2.0};
    const Matrix3 view = TRY(camera_rotation(camera));
    made.matrix = mul_matrix3(view, mul_matrix3(euler_rotation_matrix(transform.orientation),
                                                euler_rotation_matrix(transform.rotation)));
    // Scaling the columns applies the scale before the rotation. It has to precede the next step,
    // so that the anchor is scaled and turned like any other point and lands on the layer's
    // position.
    for (auto& row : made.matrix) {
        row[0] *= transform.scale.x;
        row[1] *= transform.scale.y;
        row[2] *= transform.scale.z;
    }
    const Vec3 anchor = made.matrix * transform.anchor;
    made.offset = view * (transform.position - camera.position) - anchor;
    // Finite input can still overflow here, as 1e308 * 1e308 does.
    if (!is_finite(made.offset)) return three_d_fail("변형 계산 범위를 넘었다");

    // The comparisons are exact on purpose of the flag's meaning: zeros in the depth row give all
    // points at z = 0 the same depth, and a depth equal to the zoom makes the scale 1.
    made.flat = is_identity_matrix3(view) &&
                camera.position == Vec3{made.center.x, made.center.y, -camera.zoom} &&
                made.matrix[2][0] == 0 && made.matrix[2][1] == 0 && made.offset.z == camera.zoom;
    // Leaves out the camera's position because it cancels against the screen's centre. This holds
    // only if the layer is flat.
    made.flat_offset = transform.position - anchor;
    return made;
}

std::vector<Vec3> clip_polygon_at_depth(std::span<const Vec3> polygon, bool keep_beyond, double depth) {
    std::vector<Vec3> clipped;
    clipped.reserve(6);  // a rectangle cut by two planes
    for (size_t i = 0; i < polygon.size(); ++i) {
        // Starts with the edge from the last corner to the first, which closes the polygon. An
        // empty one never gets here.
        const Vec3 from = polygon[i ? i - 1 : polygon.size() - 1], to = polygon[i];
        // Both comparisons are strict, so a corner exactly at the depth is not a crossing and is
        // added once, by the test below.
        if ((from.z < depth && to.z > depth) || (from.z > depth && to.z < depth)) {
            const double t = (depth - from.z) / (to.z - from.z);
            clipped.push_back({from.x + (to.x - from.x) * t, from.y + (to.y - from.y) * t, depth});
        }
        if (keep_beyond ? to.z >= depth : to.z <= depth) clipped.push_back(to);
    }
    return clipped;
}

bool are_points_collinear(std::span<const Point> points, Point direction, Point origin, double scale) {
    for (Point p : points) {
        // This cross product is not divided by the length of the direction, so the scale must
        // match the products, not just the coordinates. NaN counts as off the line, and no points
        // at all as collinear.
        const double off = std::abs(direction.x * (p.y - origin.y) - direction.y * (p.x - origin.x));
        if (!(off <= scale * 0x1p-47)) return false;
    }
    return true;
}

}  // namespace stage
