// Maps a layer's own space through a camera to the screen. In the camera's space, x points right, y points
// down, and z is the depth in front of the camera.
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
// Rotates about x, then about the turned y, then about the turned z. Angles are in degrees.
Matrix3 euler_rotation_matrix(Vec3 angles);
inline Vec3 operator*(const Matrix3& m, Vec3 v) {
    auto row = [&](int i) { return m[i][0] * v.x + m[i][1] * v.y + m[i][2] * v.z; };
    return {row(0), row(1), row(2)};
}

struct CameraProjection {
    CameraSpec camera;
    Matrix3 matrix{};  // a point in the camera's space is matrix * point in the layer + offset
    Vec3 offset;
    Point center;  // the point on the screen that the camera faces
    // True if the layer is parallel to the screen, at the depth where pixels keep their size. Then a 2D
    // transform is enough to draw it: the upper left part of the matrix and flat_offset.
    bool flat = false;
    Vec3 flat_offset;

    Vec3 to_camera(Vec3 point) const { return matrix * point + offset; }
    Point to_screen(Vec3 in_camera) const {
        const double scale = camera.zoom / in_camera.z;
        return {center.x + in_camera.x * scale, center.y + in_camera.y * scale};
    }
};

// Shows an untransformed layer at z = 0 unchanged.
CameraSpec default_camera(uint32_t width, uint32_t height);

Result<CameraProjection, ThreeDError> build_camera_projection(uint32_t width, uint32_t height,
                                                              const CameraSpec& camera,
                                                              const Transform3DValues& transform);

Result<Vec3, ThreeDError> normalize_look_direction(Vec3 direction);

// The part of a closed polygon at this depth or beyond, or else up to this depth. Where edges cross the
// depth, x and y are interpolated, whatever they stand for.
std::vector<Vec3> clip_polygon_at_depth(std::span<const Vec3> polygon, bool keep_beyond, double depth);

// Whether all points are on the line through the origin, allowing for the rounding errors of numbers as large
// as `scale`.
bool are_points_collinear(std::span<const Point> points, Point direction, Point origin, double scale);

}  // namespace stage
