// From a layer's own space through a camera to the screen. In the camera's space x points to the right, y
// down, and z is the depth in front of it.
#pragma once

#include <array>
#include <span>
#include <vector>

#include "curve/affine.h"
#include "stage-3d/error.h"
#include "stage-core/camera.h"

namespace stage {

using Matrix3 = std::array<std::array<double, 3>, 3>;  // rows
Matrix3 mul_matrix3(const Matrix3& a, const Matrix3& b);
bool is_identity_matrix3(const Matrix3& m);
// About x, then y, then z of the turned axes; in degrees.
Matrix3 euler_rotation_matrix(Vec3 angles);
inline Vec3 operator*(const Matrix3& m, Vec3 v) {
    auto row = [&](int i) { return m[i][0] * v.x + m[i][1] * v.y + m[i][2] * v.z; };
    return {row(0), row(1), row(2)};
}

struct CameraProjection {
    CameraSpec camera;
    Matrix3 matrix{};  // point of the camera's space = matrix * point of the layer + offset
    Vec3 offset;
    Point center;  // the screen point straight ahead
    // The layer stands parallel to the screen where pixels keep their size: a 2D transform, the matrix's
    // upper left part and flat_offset, draws it.
    bool flat = false;
    Vec3 flat_offset;

    Vec3 to_camera(Vec3 point) const { return matrix * point + offset; }
    Point to_screen(Vec3 in_camera) const {
        const double scale = camera.zoom / in_camera.z;
        return {center.x + in_camera.x * scale, center.y + in_camera.y * scale};
    }
};

// Shows the plane z = 0 of an untransformed layer as it is.
CameraSpec default_camera(uint32_t width, uint32_t height);

Result<CameraProjection, ThreeDError> build_camera_projection(uint32_t width, uint32_t height,
                                                              const CameraSpec& camera,
                                                              const Transform3DValues& transform);

Result<Vec3, ThreeDError> normalize_look_direction(Vec3 direction);

// The part of a closed polygon that lies at this depth or beyond it, or up to this depth. Crossing points are
// interpolated along the edges in x and y, whatever these stand for.
std::vector<Vec3> clip_polygon_at_depth(std::span<const Vec3> polygon, bool keep_beyond, double depth);

// Whether all points lie on the line through the origin, but for rounding errors of numbers as large as
// `scale`.
bool check_points_collinear(std::span<const Point> points, Point direction, Point origin, double scale);

}  // namespace stage
