// Points and affine transforms in the plane.
#pragma once

#include <cmath>

namespace stage {

struct Point {
    double x = 0, y = 0;

    bool operator==(const Point&) const = default;
    Point operator+(Point o) const { return {x + o.x, y + o.y}; }
    Point operator-(Point o) const { return {x - o.x, y - o.y}; }
    Point operator*(double s) const { return {x * s, y * s}; }
    Point operator-() const { return {-x, -y}; }
};

inline double dot(Point a, Point b) {
    return a.x * b.x + a.y * b.y;
}
inline double cross(Point a, Point b) {
    return a.x * b.y - a.y * b.x;
}
inline double length(Point a) {
    return std::hypot(a.x, a.y);
}
inline double distance(Point a, Point b) {
    return length(b - a);
}
inline Point lerp(Point a, Point b, double t) {
    return {a.x + (b.x - a.x) * t, a.y + (b.y - a.y) * t};
}
inline bool is_finite(Point p) {
    return std::isfinite(p.x) && std::isfinite(p.y);
}

// Maps (x, y) to (a·x + c·y + e, b·x + d·y + f).
struct Affine {
    double a = 1, b = 0, c = 0, d = 1, e = 0, f = 0;

    bool operator==(const Affine&) const = default;
    Point operator*(Point p) const { return {a * p.x + c * p.y + e, b * p.x + d * p.y + f}; }
    // The combined transform, which applies `o` first.
    Affine operator*(const Affine& o) const {
        return {a * o.a + c * o.b, b * o.a + d * o.b,     a * o.c + c * o.d,
                b * o.c + d * o.d, a * o.e + c * o.f + e, b * o.e + d * o.f + f};
    }
    // Transforms a direction, without the translation.
    Point turn(Point v) const { return {a * v.x + c * v.y, b * v.x + d * v.y}; }
    double determinant() const { return a * d - b * c; }

    static Affine translate(Point by) { return {1, 0, 0, 1, by.x, by.y}; }
    static Affine scale(double x, double y) { return {x, 0, 0, y, 0, 0}; }
    static Affine rotate(double radians) {
        double s = std::sin(radians), c = std::cos(radians);
        return {c, s, -s, c, 0, 0};
    }
};

// The determinant must not be 0, which isn't checked.
Affine inverse(const Affine& m);
bool is_finite(const Affine& m);
// The largest factor by which the transform can stretch a length.
double largest_scale(const Affine& m);

}  // namespace stage
