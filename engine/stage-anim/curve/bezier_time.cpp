#include "stage-anim/curve/bezier_time.h"

#include <algorithm>
#include <cmath>
#include <limits>

namespace stage {
namespace {

// A number as the sum of two doubles, accurate to about 106 bits.
struct Double2 {
    double high, low = 0;
};

Double2 exact_sum(double a, double b) {
    double sum = a + b, part = sum - a;
    return {sum, (a - (sum - part)) + (b - part)};
}

Double2 exact_product(double a, double b) {
    constexpr double split = 134217729;  // 2^27 + 1 cuts a double into two halves of 26 bits
    double as = split * a, bs = split * b;
    double ah = as - (as - a), bh = bs - (bs - b);
    double al = a - ah, bl = b - bh;
    double product = a * b;
    return {product, ((ah * bh - product) + ah * bl + al * bh) + al * bl};
}

Double2 operator+(Double2 a, Double2 b) {
    Double2 high = exact_sum(a.high, b.high), low = exact_sum(a.low, b.low);
    Double2 sum = exact_sum(high.high, high.low + low.high);
    return exact_sum(sum.high, sum.low + low.low);
}

Double2 operator*(Double2 a, Double2 b) {
    Double2 product = exact_product(a.high, b.high);
    return exact_sum(product.high, product.low + (a.high * b.low + a.low * b.high));
}

double slope(double x1, double x2, double s) {
    double r = 1 - s;
    return 3 * (r * r * x1 + 2 * s * r * (x2 - x1) + s * s * (1 - x2));
}

constexpr double exact_below = 1e-12;  // the plain residual can be off by about 1e-16
constexpr double steep = 0.05;
constexpr double good_enough = 1e-14;
constexpr double narrowest = 1e-15;

// A first guess by Halley's method, which is quick for gentle curves. For others it would only waste time.
double first_guess(double x1, double x2, double u) {
    double c = 3 * x1, b = 3 * (x2 - x1) - c, a = 1 - c - b;
    double s = u, f = bezier_unit(x1, x2, u) - u;
    for (int i = 0; i < 2 && f != 0; ++i) {
        double d = (3 * a * s + 2 * b) * s + c, bend = 3 * a * s + b;
        s -= f * d / (d * d - f * bend);
        f = ((a * s + b) * s + c) * s - u;
    }
    return s > 0 && s < 1 ? s : u;
}

double residual(double x1, double x2, double s, double u) {
    double plain = bezier_unit(x1, x2, s) - u;
    return std::abs(plain) < exact_below ? bezier_x_residual_exact(x1, x2, s, u) : plain;
}

}  // namespace

double bezier_x_residual_exact(double x1, double x2, double s, double u) {
    Double2 s2{s}, r = exact_sum(1, -s), three{3};
    Double2 inner = three * r * (r * Double2{x1} + s2 * Double2{x2}) + s2 * s2;
    Double2 result = s2 * inner + Double2{-u};
    return result.high + result.low;
}

// Newton's method inside a bracket that only shrinks. Where the curve is flat and a step says nothing, it
// tries a point close by or the middle of the bracket instead.
double solve_bezier_x(double x1, double x2, double u) {
    if (!(u > 0)) return 0;
    if (u >= 1) return 1;

    constexpr double infinity = std::numeric_limits<double>::infinity();
    double s = first_guess(x1, x2, u), low = 0, high = 1;
    double best = s, best_error = infinity, previous_error = infinity;
    for (int i = 0; i < 160; ++i) {
        double f = bezier_unit(x1, x2, s) - u, d = slope(x1, x2, s), error = std::abs(f);
        // The curve's second derivative is at most 12, so one last step from here leaves an error below
        // 1e-15.
        if (d >= steep && error * error <= 1.6e-16 * d * d * d) return std::clamp(s - f / d, low, high);
        if (error < exact_below) {
            f = bezier_x_residual_exact(x1, x2, s, u);
            error = std::abs(f);
        }
        if (error < best_error) {
            best_error = error;
            best = s;
        }
        if (f == 0) return s;
        (f < 0 ? low : high) = f < 0 ? std::max(low, s) : std::min(high, s);
        if (error <= good_enough) {
            double probe = f < 0 ? std::min(s + narrowest, high) : std::max(s - narrowest, low);
            double g = residual(x1, x2, probe, u);
            if (g == 0) return probe;
            (g < 0 ? low : high) = g < 0 ? std::max(low, probe) : std::min(high, probe);
        }
        double middle = (high + low) / 2;
        if (high - low <= narrowest) return middle;

        double step = s - f / d;
        bool step_helps = low < step && step < high && d > 0 && error <= previous_error / 4;
        double next = step_helps ? step : middle;
        if (middle == high || middle == low) return best;
        previous_error = error;
        if (next == s) return best;
        s = next;
    }
    return best;
}

}  // namespace stage
