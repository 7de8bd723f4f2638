// Vector functions that simulations need in addition to the basic ones.
#pragma once

#include <cmath>
#include <numbers>

#include "stage-core/camera.h"

namespace stage {

inline double dot(Vec3 a, Vec3 b) {
    return a.x * b.x + a.y * b.y + a.z * b.z;
}
inline Vec3 cross(Vec3 a, Vec3 b) {
    return {a.y * b.z - a.z * b.y, a.z * b.x - a.x * b.z, a.x * b.y - a.y * b.x};
}
inline double length(Vec3 a) {
    return std::sqrt(dot(a, a));
}
inline bool is_finite(Vec3 a) {
    return std::isfinite(a.x) && std::isfinite(a.y) && std::isfinite(a.z);
}

constexpr double full_turn = 2 * std::numbers::pi;
inline double radians(double degrees) {
    return degrees * (std::numbers::pi / 180);
}

}  // namespace stage
