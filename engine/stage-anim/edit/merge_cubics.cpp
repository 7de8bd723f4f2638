// Cutting a curve at s gives two halves a and b with a[3] = b[0]. Each coordinate gives equations for s.
// Every root is tried, since rounding can spoil one, and a flat coordinate gives none.
#include <algorithm>
#include <cmath>

#include "stage-anim/edit/merge.h"

namespace stage {
namespace {

struct Roots {
    std::vector<double> found;

    void add(double s) {
        if (s > 0 && s < 1 && std::ranges::find(found, s) == found.end()) found.push_back(s);
    }
    // α·s² + β·s + γ = 0
    void add_quadratic(double alpha, double beta, double gamma) {
        if (alpha == 0) return add(-gamma / beta);
        double square = beta * beta, product = 4 * alpha * gamma, discriminant = square - product;
        if (discriminant < 0) {
            if ((square + std::abs(product)) * 1e-12 < -discriminant) return;
            discriminant = 0;  // a double root, spoilt by rounding
        }
        double root = std::sqrt(discriminant);
        double q = -(beta >= 0 ? beta + root : beta - root) / 2;  // avoids cancellation
        if (q == 0) return add(-beta / (2 * alpha));
        add(q / alpha);
        add(gamma / q);
    }
    // The arguments are the control values of both halves in one coordinate.
    void add_coordinate(double a1, double a2, double a3, double b1, double b2) {
        add((a3 - a2) / (b1 - a2));                         // where the joint lies between its handles
        add_quadratic(b2 - a1, 2 * a1 - a2 - b1, a2 - a1);  // where both halves lead to the same middle point
    }
};

// Rebuilds the whole curve from the longer half.
Cubic rebuild(const Cubic& a, const Cubic& b, double s) {
    double r = 1 - s;
    auto over = [](Point p, double d) { return Point{p.x / d, p.y / d}; };
    Point first, second;
    if (s >= 0.5) {
        first = over(a.p[1] - a.p[0] * r, s);
        second = over(over(a.p[2] - a.p[1] * r, s) - first * r, s);
    } else {
        second = over(b.p[2] - b.p[3] * s, r);
        first = over(over(b.p[1] - b.p[2] * s, r) - second * s, r);
    }
    return {{a.p[0], first, second, b.p[3]}};
}

// Rounding can push a time slightly out of range.
void clamp_hair(double& time) {
    if (time >= -1e-9 && time <= 1.000000001) time = std::clamp(time, 0.0, 1.0);
}

}  // namespace

std::vector<Cubic> merge_cubics(const Cubic& a, const Cubic& b) {
    Roots roots;
    roots.add_coordinate(a.p[1].x, a.p[2].x, a.p[3].x, b.p[1].x, b.p[2].x);
    roots.add_coordinate(a.p[1].y, a.p[2].y, a.p[3].y, b.p[1].y, b.p[2].y);

    std::vector<Cubic> wholes;
    for (double s : roots.found) {
        Cubic whole = rebuild(a, b, s);
        if (!is_finite(whole.p[1]) || !is_finite(whole.p[2])) continue;
        clamp_hair(whole.p[1].x);
        clamp_hair(whole.p[2].x);
        wholes.push_back(whole);
    }
    return wholes;
}

}  // namespace stage
