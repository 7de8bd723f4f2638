// The limits for paths, and the flattener that needs the fewest lines.
//
// A parabola needs lines in proportion to the integral of the square root of its curvature. There are good
// closed approximations of that integral and its inverse, so the lines of a whole curve can be counted first
// and then spread evenly over its error. For this, cubics are cut into parabolas.
#include "curve/flatten.h"

#include <algorithm>

namespace stage {

namespace {

constexpr std::string_view magnification_message = "경로 근사 확대율 한도 초과";
constexpr std::string_view limits_message = "경로 좌표 또는 원소 수 초과";
constexpr std::string_view flat_points_message = "경로를 펼친 점 수 초과";

// How much of the tolerance cutting cubics into parabolas may use up.
constexpr double cut_share = 0.1;

// The integral of (1 + 4x²)^(-1/4).
double parabola_integral(double x) {
    constexpr double d = 0.67;
    return x / (1 - d + std::sqrt(std::sqrt(d * d * d * d + 0.25 * x * x)));
}
double parabola_integral_inverse(double x) {
    constexpr double b = 0.39;
    return x * (1 - b + std::sqrt(b * b + 0.25 * x * x));
}

struct Parabola {
    PathSegment quad;
    double integral_from, integral_to;
    double from, scale;  // for the inverse
    double lines;        // twice the number of lines × the square root of the tolerance
    double fold = 0;     // where a parabola without width turns back, if it does

    double parameter(double share) const {
        const double integral = integral_from + (integral_to - integral_from) * share;
        return (parabola_integral_inverse(integral) - from) * scale;
    }
};

Parabola measure_parabola(const PathSegment& quad, double root_tolerance) {
    const Point *p = quad.p, a = p[1] - p[0], b = p[2] - p[1], bend = a - b;
    const double width = cross(p[2] - p[0], bend);
    const double x0 = dot(a, bend) / width, x1 = dot(b, bend) / width;
    Parabola result{quad, parabola_integral(x0), parabola_integral(x1), 0, 0, 0};
    const double scale = std::abs(width / (length(bend) * (x1 - x0)));
    if (!std::isfinite(scale) || scale == 0) {
        const double fold = dot(a, bend) / dot(bend, bend);
        if (fold > 0 && fold < 1) result.fold = fold;
        return result;
    }
    const double root = std::sqrt(scale), span = std::abs(result.integral_to - result.integral_from);
    // At the vertex of a very narrow parabola the curvature is higher than the tolerance can notice.
    const bool over_vertex = std::signbit(x0) != std::signbit(x1);
    result.lines =
        over_vertex ? root_tolerance * span / parabola_integral(root_tolerance / root) : span * root;
    result.from = parabola_integral_inverse(result.integral_from);
    result.scale = 1 / (parabola_integral_inverse(result.integral_to) - result.from);
    return result;
}

// Collects points until there is one more than allowed.
struct Collector {
    std::vector<Point> points;

    void add(Point p) {
        if (points.size() <= max_flat_points && (points.empty() || points.back() != p)) points.push_back(p);
    }
    bool full() const { return points.size() > max_flat_points; }
};

void add_parabolas(const std::vector<Parabola>& parabolas, double root_tolerance, Collector& out) {
    double total = 0;
    for (const Parabola& parabola : parabolas) total += parabola.lines;
    const double count = std::max(std::ceil(0.5 * total / root_tolerance), 1.0), step = total / count;
    double before = 0, next = 1;
    for (const Parabola& parabola : parabolas) {
        if (parabola.fold > 0) out.add(evaluate(parabola.quad, parabola.fold));
        for (; next < count && next * step < before + parabola.lines && !out.full(); ++next)
            out.add(evaluate(parabola.quad, parabola.parameter((next * step - before) / parabola.lines)));
        before += parabola.lines;
    }
    out.add(parabolas.back().quad.end());
}

void add_quad(const PathSegment& quad, double tolerance, Collector& out) {
    const double root = std::sqrt(tolerance);
    add_parabolas({measure_parabola(quad, root)}, root, out);
}

void add_cubic(const PathSegment& cubic, double tolerance, Collector& out) {
    const Point* p = cubic.p;
    const Point third = p[3] - p[2] * 3 + p[1] * 3 - p[0];
    const double allowed = tolerance * cut_share;
    const double pieces = std::ceil(std::pow(dot(third, third) / (432 * allowed * allowed), 1.0 / 6));
    const size_t count = pieces >= 1 ? size_t(std::min(pieces, double(max_flat_points))) : 1;
    const double root = std::sqrt(tolerance * (1 - cut_share));
    std::vector<Parabola> parabolas;
    parabolas.reserve(count);
    for (size_t i = 0; i < count; ++i) {
        const PathSegment part = sub_segment(cubic, double(i) / double(count), double(i + 1) / double(count));
        const Point control = ((part.p[1] + part.p[2]) * 3 - part.p[0] - part.p[3]) * 0.25;
        parabolas.push_back(measure_parabola({Verb::Quad, {part.p[0], control, part.p[3]}}, root));
    }
    add_parabolas(parabolas, root, out);
}

}  // namespace

Result<double, std::string_view> flatten_tolerance_for_transform(const Affine& transform, double scale) {
    const double magnification = largest_scale(transform) * scale;
    if (!(magnification <= max_magnification)) return fail(magnification_message);
    return flatten_tolerance / std::max(magnification, 1.0);
}

Result<void, std::string_view> check_path_limits(PathView path) {
    if (path.verbs.size() > max_path_elements) return fail(limits_message);
    for (const Point& p : path.points)
        if (!(std::abs(p.x) <= max_coordinate && std::abs(p.y) <= max_coordinate))
            return fail(limits_message);
    return {};
}

Result<std::vector<Point>, std::string_view> flatten_path_checked(PathView subpath, double tolerance) {
    Collector out;
    PathSegment segment;
    bool drawing = false;  // a curve right after a Close has no start and is dropped
    const Point* next = subpath.points.data();
    for (const Verb verb : subpath.verbs) {
        if (verb == Verb::Close) {
            drawing = false;
            continue;
        }
        const int count = verb_points(verb);
        segment.verb = verb;
        for (int i = 1; i <= count; ++i) segment.p[i] = *next++;
        if (verb == Verb::Move || verb == Verb::Line) out.add(segment.p[1]);
        if (verb == Verb::Quad && drawing) add_quad(segment, tolerance, out);
        if (verb == Verb::Cubic && drawing) add_cubic(segment, tolerance, out);
        segment.p[0] = segment.p[count];
        drawing = true;
    }
    if (out.full()) return fail(flat_points_message);
    if (subpath.closed() && out.points.size() > 1 && out.points.front() == out.points.back())
        out.points.pop_back();
    return std::move(out.points);
}

}  // namespace stage
