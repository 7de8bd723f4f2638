#include "curve/affine.h"

namespace stage {

Affine inverse(const Affine& m) {
    const double s = 1 / m.determinant();
    return {m.d * s, -m.b * s, -m.c * s, m.a * s, (m.c * m.f - m.d * m.e) * s, (m.b * m.e - m.a * m.f) * s};
}

bool is_finite(const Affine& m) {
    return std::isfinite(m.a) && std::isfinite(m.b) && std::isfinite(m.c) && std::isfinite(m.d) &&
           std::isfinite(m.e) && std::isfinite(m.f);
}

double largest_scale(const Affine& m) {
    // This is the larger singular value of the linear part.
    return (std::hypot(m.a + m.d, m.b - m.c) + std::hypot(m.a - m.d, m.b + m.c)) / 2;
}

}  // namespace stage
