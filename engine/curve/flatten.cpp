/*
 * Replaces the curves of a path with lines that stay within a tolerance. Each segment is rewritten
 * as a polynomial in t; the code then estimates how densely four equal parts of it need lines, and
 * spreads the points accordingly. flatten_path transforms the points first and groups the results
 * into polylines, while flatten_segment does a single segment as it is. Both append to the output
 * and keep what is there.
 */
#include "curve/flatten.h"

#include <algorithm>
#include <numeric>

namespace stage {

namespace {

// A curve written as c0 + c1·t + c2·t² + c3·t³.
struct Curve {
    Point c0, c1, c2, c3;

    Point at(double t) const { return ((c3 * t + c2) * t + c1) * t + c0; }
    Point speed(double t) const { return (c3 * (3 * t) + c2 * 2) * t + c1; }
    Point change(double t) const { return c3 * (6 * t) + c2 * 2; }  // second derivative
};

double size(Point p) {
    return std::sqrt(dot(p, p));
}

// A line over a step h of t misses the curve by at most h²/8 times the second derivative, of which only the
// part across the curve counts. So some parts need far fewer lines than others.
constexpr int parts = 4;
// With fewer lines than this, looking at each part doesn't pay off.
constexpr double few_lines = 3;

// How many lines each part needs for a unit of t.
struct Densities {
    double of[parts];

    Densities(const Curve& curve, double tolerance) {
        // Solving h²/8 · change = tolerance for 1/h gives sqrt(change / (8 · tolerance)) lines per
        // unit of t. A second derivative of 64 and a tolerance of 0.08 need sqrt(64 / 0.64) = 10
        // lines.
        const double scale = 1 / (8 * tolerance);
        double before = size(curve.change(0)), turn = std::abs(cross(curve.speed(0), curve.change(0)));
        // The second derivative is linear in t, so its length is greatest at one of the ends.
        const double equal = std::sqrt(std::max(before, size(curve.change(1))) * scale);
        if (equal <= few_lines) {
            std::fill(of, of + parts, equal);
            return;
        }
        for (int i = 0; i < parts; ++i) {
            const double middle = (i + 0.5) / parts, end = (i + 1.0) / parts;
            const double after = size(curve.change(end)), change = std::max(before, after);
            const double turn_after = std::abs(cross(curve.speed(end), curve.change(end)));
            const double turn_between = std::abs(cross(curve.speed(middle), curve.change(middle)));
            // A lower bound for the speed in this part: from the middle, t moves by at most half a
            // part, and the speed changes by at most `change` per unit.
            const double slowest = size(curve.speed(middle)) - change / (2 * parts);
            const double across = std::max({turn, turn_between, turn_after}) / slowest;
            // Near a cusp the bound can be 0 or less. The quotient then means nothing, and the
            // full second derivative is used.
            of[i] = std::sqrt((slowest > 0 ? std::min(change, across) : change) * scale);
            before = after;
            turn = turn_after;
        }
    }
};

void flatten_curve(const Curve& curve, Point end, double tolerance, std::vector<Point>& out) {
    const Densities densities(curve, tolerance);
    // Each part spans a quarter of t, so the mean density is the number of lines for the whole
    // curve.
    const double lines = std::accumulate(densities.of, densities.of + parts, 0.0) / parts;
    size_t count = lines > 1 ? size_t(std::min(std::ceil(lines), double(max_flat_points))) : 1;
    // Rounding up leaves each line slightly less than a full one: 7.3 lines become 8 of 0.9125
    // each.
    const double share = lines / double(count);
    double left = share;  // what remains of the current line
    for (int i = 0; i < parts && count > 1; ++i) {
        const double density = densities.of[i], part_end = (i + 1.0) / parts;
        double t = double(i) / parts;
        // Densities of 8, 4, 4, 4 make 5 lines with a share of 1, and points at t = 0.125, 0.25,
        // 0.5 and 0.75. `left` stays above 0, so a part with density 0 is skipped without dividing
        // by it.
        for (; count > 1 && density * (part_end - t) >= left; --count) {
            t += left / density;
            out.push_back(curve.at(t));
            left = share;
        }
        // A line may cross into the next part, which has to supply only the rest of it.
        left -= density * (part_end - t);
    }
    // The given end point is used as it is, so that rounding can't open a gap before the next
    // segment.
    out.push_back(end);
}

void flatten(Verb verb, const Point* p, double tolerance, std::vector<Point>& out) {
    if (verb == Verb::Line) {
        out.push_back(p[1]);
    } else if (verb == Verb::Quad) {
        flatten_curve({p[0], (p[1] - p[0]) * 2, p[0] - p[1] * 2 + p[2], {}}, p[2], tolerance, out);
    } else {
        const Point c1 = (p[1] - p[0]) * 3, c2 = (p[0] - p[1] * 2 + p[2]) * 3;
        flatten_curve({p[0], c1, c2, p[3] - p[0] - (p[2] - p[1]) * 3}, p[3], tolerance, out);
    }
}

}  // namespace

void flatten_segment(const PathSegment& segment, double tolerance, std::vector<Point>& out) {
    flatten(segment.verb, segment.p, tolerance, out);
}

void flatten_path(PathView path, const Affine& transform, double tolerance, Polylines& out) {
    Point p[4], start;  // p[0] is the current point
    size_t first = out.points.size();
    const auto end_line = [&](bool closed) {
        if (out.points.size() > first) out.end_line(closed);
        first = out.points.size();
    };
    const Point* next = path.points.data();
    for (const Verb verb : path.verbs) {
        if (verb == Verb::Move) {
            end_line(false);
            start = p[0] = transform * *next++;
        } else if (verb == Verb::Close) {
            end_line(true);
            p[0] = start;
        } else {
            // The start is added only once something is drawn, so a lone Move leaves no polyline.
            // After a Close, drawing goes on from the old start.
            if (out.points.size() == first) out.points.push_back(p[0]);
            const int count = verb_points(verb);
            // Transforming the control points transforms the whole curve, so the tolerance applies
            // to the result.
            for (int i = 1; i <= count; ++i) p[i] = transform * *next++;
            flatten(verb, p, tolerance, out.points);
            p[0] = p[count];
        }
    }
    end_line(false);
}

Path polylines_to_path(const Polylines& lines) {
    Path path;
    // The points can be copied as one block because the polylines lie in it in order and without
    // gaps.
    path.points = lines.points;
    path.verbs.reserve(lines.points.size() + lines.size());
    for (const Polylines::Line& line : lines.lines) {
        path.verbs.push_back(Verb::Move);
        // Relies on end_line never storing an empty polyline, for which this count would wrap
        // around.
        path.verbs.insert(path.verbs.end(), line.end - line.begin - 1, Verb::Line);
        if (line.closed) path.verbs.push_back(Verb::Close);
    }
    return path;
}

}  // namespace stage
