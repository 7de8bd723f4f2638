/*
 * Measures segments and paths by writing each segment as a polynomial in t. Boxes and nearest
 * points come from the places where a derivative changes its sign, which the root finder at the
 * top supplies. Cubic lengths are added up from quadratures over shorter and shorter stretches,
 * and MeasuredSegment keeps these to turn a length back into a t later. Areas are summed per
 * segment, as seen from the start of the subpath. The path versions combine the results for single
 * segments.
 */
#include "curve/measure.h"

#include <algorithm>
#include <array>

namespace stage {

// --- Polynomials

namespace {

// The places in (0, 1) where a polynomial changes its sign, in order. Coefficients come lowest first. The
// polynomial is monotone between two extremes, so each change is found by bisection, sped up with Newton's
// steps.
struct Roots {
    // Five places are enough: the longest polynomial comes from nearest_point and has degree 5.
    std::array<double, 5> at;
    int count = 0;

    const double* begin() const { return at.data(); }
    const double* end() const { return at.data() + count; }
};

// Horner's scheme, from the highest power down. An empty polynomial gives 0.
double value_at(std::span<const double> polynomial, double t) {
    double value = 0;
    for (size_t i = polynomial.size(); i-- > 0;) value = value * t + polynomial[i];
    return value;
}

// Needs a sign change between `low` and `high`. Each round moves one end to t so that the change
// stays between them, then tries Newton's step from t.
double root_between(std::span<const double> polynomial, std::span<const double> slope, double low,
                    double high) {
    const bool rising = value_at(polynomial, low) < 0;
    double t = (low + high) / 2;
    for (int i = 0; i < 60 && low < high; ++i) {
        const double value = value_at(polynomial, t);
        if (value == 0) return t;
        ((value < 0) == rising ? low : high) = t;
        const double better = t - value / value_at(slope, t);
        // A step that leaves the interval is replaced by its middle. This also covers a slope of
        // 0, where the division gives an infinite step.
        const double next = better > low && better < high ? better : (low + high) / 2;
        if (std::abs(next - t) < 1e-16) return next;
        t = next;
    }
    return t;
}

// Calls itself on the derivative to get the extremes, then checks each stretch between them for a
// sign change. For 3 - 16t + 16t² the derivative changes sign at 0.5; the values 3, -1 and 3 at 0,
// 0.5 and 1 then give one root on each side, 0.25 and 0.75. A root where the curve only touches
// zero isn't reported, as it is no extreme of the function whose derivative is searched.
Roots unit_roots(std::span<const double> polynomial) {
    // Zeros at the top would overstate the degree. Lines and quadratics bring them along, because
    // power_basis always returns four coefficients.
    while (!polynomial.empty() && polynomial.back() == 0)
        polynomial = polynomial.first(polynomial.size() - 1);
    Roots roots;
    if (polynomial.size() < 2) return roots;
    std::array<double, 5> slope;
    const size_t degree = polynomial.size() - 1;
    for (size_t i = 0; i < degree; ++i) slope[i] = polynomial[i + 1] * double(i + 1);
    const std::span<const double> slope_view(slope.data(), degree);

    double low = 0;
    const auto search_up_to = [&](double high) {
        if ((value_at(polynomial, low) < 0) != (value_at(polynomial, high) < 0))
            roots.at[roots.count++] = root_between(polynomial, slope_view, low, high);
        low = high;
    };
    for (const double extreme : unit_roots(slope_view)) search_up_to(extreme);
    search_up_to(1);
    return roots;
}

// The segment as a polynomial in t, lowest power first.
std::array<Point, 4> power_basis(const PathSegment& segment) {
    const Point* p = segment.p;
    switch (segment.verb) {
        case Verb::Line:
            return {p[0], p[1] - p[0]};
        case Verb::Quad:
            return {p[0], (p[1] - p[0]) * 2, p[0] - p[1] * 2 + p[2]};
        default:
            return {p[0], (p[1] - p[0]) * 3, (p[0] - p[1] * 2 + p[2]) * 3, p[3] - p[0] - (p[2] - p[1]) * 3};
    }
}

}  // namespace

// --- Boxes

Box bounding_box(const PathSegment& segment) {
    Box box;
    box.add(segment.start());
    box.add(segment.end());
    const Point* p = segment.p;
    const int last = verb_points(segment.verb);
    // A curve stays within the hull of its control points, so if those lie in the box of the two
    // ends, the curve does too and no roots are needed.
    const bool inside = std::all_of(p + 1, p + last, [&](Point c) {
        return c.x >= box.min.x && c.x <= box.max.x && c.y >= box.min.y && c.y <= box.max.y;
    });
    if (inside) return box;
    const auto c = power_basis(segment);
    // The coefficients are those of the derivative of x. For the y of a quadratic with heights 0,
    // 100, 0 they are 200 and -400, so the extreme is at t = 0.5 with height 50.
    for (const double t : unit_roots(std::array{c[1].x, c[2].x * 2, c[3].x * 3}))
        box.add(evaluate(segment, t));
    for (const double t : unit_roots(std::array{c[1].y, c[2].y * 2, c[3].y * 3}))
        box.add(evaluate(segment, t));
    return box;
}

Box bounding_box(PathView path) {
    Box box;
    for (const PathSegment& segment : segments(path)) box.add(bounding_box(segment));
    return box.empty() ? control_box(path) : box;
}

Box control_box(PathView path) {
    Box box;
    for (const Point& p : path.points) box.add(p);
    return box;
}

// --- Lengths

double MeasuredSegment::speed(double t) const {
    const Point d = (d2_ * t + d1_) * t + d0_;
    return std::sqrt(dot(d, d));
}

// Gauss-Legendre quadrature with 8 points.
double MeasuredSegment::quick_length(double t0, double t1) const {
    constexpr double at[] = {0.1834346424956498, 0.5255324099163290, 0.7966664774136267, 0.9602898564975363};
    constexpr double weight[] = {0.3626837833783620, 0.3137066458778873, 0.2223810344533745,
                                 0.1012285362903763};
    const double half = (t1 - t0) / 2, middle = (t0 + t1) / 2;
    double sum = 0;
    // The sample places are mirrored around the middle and share their weight, so four entries
    // stand for eight samples.
    for (int i = 0; i < 4; ++i)
        sum += weight[i] * (speed(middle - half * at[i]) + speed(middle + half * at[i]));
    return sum * half;
}

// Compares the whole stretch, measured before as `known`, with the sum of its halves, and splits
// further if they differ too much. The allowed error is halved along with the stretch, so the
// parts together keep to the original one. The first half must go first: length_ is a running sum,
// and parameter_at needs the stretches in order.
void MeasuredSegment::measure(double t0, double t1, double known, double accuracy, int depth) {
    const double middle = (t0 + t1) / 2;
    // The negated comparison also ends the recursion when the lengths are NaN.
    const double first = quick_length(t0, middle), second = quick_length(middle, t1);
    // The halves are far more accurate than their difference from the whole suggests.
    if (depth == 0 || !(std::abs(first + second - known) > accuracy)) {
        length_ += first + second;
        stretches_.push_back({t1, length_});
        return;
    }
    measure(t0, middle, first, accuracy / 2, depth - 1);
    measure(middle, t1, second, accuracy / 2, depth - 1);
}

MeasuredSegment::MeasuredSegment(const PathSegment& segment, double accuracy)
    : segment_(segment), accuracy_(accuracy) {
    // A line needs no stretches: its speed is constant, so parameter_at can simply divide.
    if (segment.verb == Verb::Line) {
        length_ = distance(segment.p[0], segment.p[1]);
        return;
    }
    const auto c = power_basis(segment);
    // These must be set before measure(), which reads them through speed().
    d0_ = c[1];
    d1_ = c[2] * 2;
    d2_ = c[3] * 3;
    measure(0, 1, quick_length(0, 1), accuracy, 20);
}

double MeasuredSegment::parameter_at(double wanted) const {
    // Lengths outside the segment are clamped to its ends, and NaN gives 0.
    if (!(wanted > 0)) return 0;
    if (wanted >= length_) return 1;
    if (stretches_.empty()) return wanted / length_;
    // The last stretch ends at length_, which is above `wanted` here, so a segment of finite
    // length has a match. The stretch before it is still too short, which keeps the division below
    // from being by zero.
    const auto stretch = std::find_if(stretches_.begin(), stretches_.end(),
                                      [&](const Stretch& s) { return s.length >= wanted; });
    const Stretch before = stretch == stretches_.begin() ? Stretch{0, 0} : stretch[-1];
    // Newton's method, kept between a place that is too early and one that is too late.
    double low = before.t, high = stretch->t;
    double t = low + (high - low) * (wanted - before.length) / (stretch->length - before.length);
    for (int i = 0; i < 60; ++i) {
        const double missing = wanted - before.length - quick_length(before.t, t);
        if (std::abs(missing) <= accuracy_) break;
        (missing > 0 ? low : high) = t;
        // The length grows with the speed, so missing length divided by speed is the step in t. At
        // a cusp the speed can be 0; the infinite step then falls back to halving.
        const double next = t + missing / speed(t);
        t = next > low && next < high ? next : (low + high) / 2;
    }
    return t;
}

namespace {

// The derivative runs along a line, so the speed is the square root of a parabola in t.
double quad_length(const PathSegment& quad) {
    const Point start = quad.p[1] - quad.p[0], bend = quad.p[2] - quad.p[1] - start;
    // The derivative is 2 · (start + bend · t). This test also catches a = 0, by which the next
    // lines would divide.
    const double a = dot(bend, bend), c = dot(start, start);
    // Nearly a straight line: the closed form would lose its digits, while measuring is exact.
    if (a <= 1e-6 * c) return MeasuredSegment(quad, 1).length();
    // Shifts t to u = t + from, so that the speed becomes 2 · sqrt(a) · sqrt(u² + gap²). The 2
    // cancels the half in the integral and appears nowhere. For (0, 0), (100, 0), (20, 0), a is
    // 180², gap is 0 and u runs from -0.556 to 0.444. That gives 180 · (0.1975 + 0.3086) = 91.1:
    // out to 55.6 and back to 20.
    const double from = dot(start, bend) / a, to = from + 1, gap = std::abs(cross(start, bend)) / a;
    const auto antiderivative = [&](double u) {
        return u * std::sqrt(u * u + gap * gap) + (gap > 0 ? gap * gap * std::asinh(u / gap) : 0);
    };
    return std::sqrt(a) * (antiderivative(to) - antiderivative(from));
}

}  // namespace

double arc_length(const PathSegment& segment, double accuracy) {
    return segment.verb == Verb::Quad ? quad_length(segment) : MeasuredSegment(segment, accuracy).length();
}

double arc_length(PathView path, double accuracy) {
    double sum = 0;
    // The accuracy holds for each segment, so the errors of a long path can add up.
    for (const PathSegment& segment : segments(path)) sum += arc_length(segment, accuracy);
    return sum;
}

// --- Distances and areas

NearestPoint nearest_point(const PathSegment& segment, Point to) {
    const auto c = power_basis(segment);
    // At the nearest point the curve runs at a right angle to the line towards `to`: (B(t) - to) · B'(t) = 0.
    std::array<double, 6> product{};
    // Multiplies the two polynomials; the factor j comes from the derivative. For the line from
    // (0, 0) to (30, 40) and the point (37, 21) this gives -1950 + 2500t, so t = 0.78, the point
    // (23.4, 31.2) and a squared distance of 289.
    for (int i = 0; i < 4; ++i)
        for (int j = 1; j < 4; ++j) product[i + j - 1] += dot(i ? c[i] : c[0] - to, c[j]) * j;
    NearestPoint best{0, std::numeric_limits<double>::infinity()};
    const auto consider = [&](double t) {
        const Point d = evaluate(segment, t) - to;
        if (dot(d, d) < best.distance_squared) best = {t, dot(d, d)};
    };
    // The ends are tried as well, since the nearest point may be an end where no right angle
    // exists. Between equal distances the smaller t wins.
    consider(0);
    for (const double t : unit_roots(product)) consider(t);
    consider(1);
    return best;
}

double signed_area(PathView path) {
    double sum = 0;
    for (const PathView& subpath : split_subpaths(path)) {
        // Measured from the start, the line that closes the subpath adds nothing.
        const Point origin = subpath.points.front();
        for (const PathSegment& segment : segments(subpath)) {
            const PathSegment cubic = to_cubic(segment);
            const Point a = cubic.p[0] - origin, b = cubic.p[1] - origin, c = cubic.p[2] - origin,
                        d = cubic.p[3] - origin;
            // Green's theorem, applied to a cubic.
            sum += (cross(a, b) * 6 + cross(a, c) * 3 + cross(a, d) + cross(b, c) * 3 + cross(b, d) * 3 +
                    cross(c, d) * 6) /
                   20;
        }
    }
    return sum;
}

// Adds up a fan of triangles from the first point. Fewer than three points give 0.
double signed_area(std::span<const Point> polygon) {
    double sum = 0;
    for (size_t i = 2; i < polygon.size(); ++i)
        sum += cross(polygon[i - 1] - polygon[0], polygon[i] - polygon[0]);
    return sum / 2;
}

}  // namespace stage
