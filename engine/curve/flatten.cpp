#include "curve/flatten.h"

#include <algorithm>

namespace stage {

namespace {

// Equal steps in t. A line over a step h misses the curve by at most h²/8 of the largest second derivative,
// and that is 2 or 6 times the largest second difference of the control points.
size_t line_count(double second_difference_squared, double factor, double tolerance) {
    const double count =
        std::ceil(std::sqrt(std::sqrt(second_difference_squared) * factor / (8 * tolerance)));
    return count >= 1 ? size_t(std::min(count, double(max_flat_points))) : 1;
}

void flatten_quad(const Point* p, double tolerance, std::vector<Point>& out) {
    const Point c2 = p[0] - p[1] * 2 + p[2], c1 = (p[1] - p[0]) * 2;
    const size_t count = line_count(dot(c2, c2), 2, tolerance);
    out.resize(out.size() + count);
    Point* at = &*out.end() - count;
    for (size_t i = 1; i < count; ++i) {
        const double t = double(i) / double(count);
        *at++ = (c2 * t + c1) * t + p[0];
    }
    *at = p[2];
}

void flatten_cubic(const Point* p, double tolerance, std::vector<Point>& out) {
    const Point a = p[0] - p[1] * 2 + p[2], b = p[1] - p[2] * 2 + p[3];
    const Point c3 = b - a, c2 = a * 3, c1 = (p[1] - p[0]) * 3;
    const size_t count = line_count(std::max(dot(a, a), dot(b, b)), 6, tolerance);
    out.resize(out.size() + count);
    Point* at = &*out.end() - count;
    const double step = 1 / double(count);
    for (size_t i = 1; i < count; ++i) {
        const double t = double(i) * step;
        *at++ = ((c3 * t + c2) * t + c1) * t + p[0];
    }
    *at = p[3];
}

void flatten(Verb verb, const Point* p, double tolerance, std::vector<Point>& out) {
    if (verb == Verb::Line) out.push_back(p[1]);
    if (verb == Verb::Quad) flatten_quad(p, tolerance, out);
    if (verb == Verb::Cubic) flatten_cubic(p, tolerance, out);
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
            if (out.points.size() == first) out.points.push_back(p[0]);
            const int count = verb_points(verb);
            for (int i = 1; i <= count; ++i) p[i] = transform * *next++;
            flatten(verb, p, tolerance, out.points);
            p[0] = p[count];
        }
    }
    end_line(false);
}

Path polylines_to_path(const Polylines& lines) {
    Path path;
    path.points = lines.points;
    path.verbs.reserve(lines.points.size() + lines.size());
    for (const Polylines::Line& line : lines.lines) {
        path.verbs.push_back(Verb::Move);
        path.verbs.insert(path.verbs.end(), line.end - line.begin - 1, Verb::Line);
        if (line.closed) path.verbs.push_back(Verb::Close);
    }
    return path;
}

}  // namespace stage
