/*
 * Computes points, derivatives, tangents and pieces of single lines and Bézier curves. Most
 * functions switch on the verb and take whatever is left as a cubic, so a segment must not hold a
 * Move or a Close. Tangents and pieces build on evaluate and derivative, which therefore have to
 * agree on the meaning of t.
 */
#include "curve/segment.h"

#include <algorithm>

namespace stage {

void append_segment(Path& path, const PathSegment& segment) {
    path.verbs.push_back(segment.verb);
    // The start p[0] is left out, because it already is the path's current point.
    path.points.insert(path.points.end(), segment.p + 1, segment.p + 1 + verb_points(segment.verb));
}

PathSegment line_segment(Point from, Point to) {
    return {Verb::Line, {from, to}};
}

PathSegment to_cubic(const PathSegment& segment) {
    const Point* p = segment.p;
    switch (segment.verb) {
        case Verb::Line:
            // The same shape at another pace: at t = 0.25 this cubic has covered 0.15625 of the
            // line.
            return {Verb::Cubic, {p[0], p[0], p[1], p[1]}};
        case Verb::Quad:
            // Each control point lies two thirds of the way from its end to the quad's. In one
            // dimension 0, 3, 6 becomes 0, 2, 4, 6.
            return {Verb::Cubic, {p[0], lerp(p[0], p[1], 2.0 / 3), lerp(p[2], p[1], 2.0 / 3), p[2]}};
        default:
            return segment;
    }
}

Point evaluate(const PathSegment& segment, double t) {
    const Point* p = segment.p;
    const double s = 1 - t;
    switch (segment.verb) {
        case Verb::Line:
            return p[0] * s + p[1] * t;
        case Verb::Quad:
            return p[0] * (s * s) + p[1] * (2 * s * t) + p[2] * (t * t);
        default:
            return p[0] * (s * s * s) + p[1] * (3 * s * s * t) + p[2] * (3 * s * t * t) + p[3] * (t * t * t);
    }
}

Point derivative(const PathSegment& segment, double t) {
    const Point* p = segment.p;
    const double s = 1 - t;
    switch (segment.verb) {
        case Verb::Line:
            return p[1] - p[0];
        case Verb::Quad:
            return (p[1] - p[0]) * (2 * s) + (p[2] - p[1]) * (2 * t);
        default:
            return (p[1] - p[0]) * (3 * s * s) + (p[2] - p[1]) * (6 * s * t) + (p[3] - p[2]) * (3 * t * t);
    }
}

namespace {

constexpr double still = 1e-24;  // below this squared speed there is no direction

}  // namespace

Point segment_tangent(const PathSegment& segment, double t) {
    // If a cubic's first control point lies on its start, this is 0 at t = 0. The loop then tries
    // p[1] - p[0], which is 0 too, and settles on p[2] - p[0] if that differs.
    Point d = derivative(segment, t);
    const int last = verb_points(segment.verb);
    // Points towards the nearer handle, seen from the nearer end, else towards the farther one, and finally
    // along the chord.
    for (int i = 1; dot(d, d) <= still && i <= last; ++i)
        d = t < 0.5 ? segment.p[i] - segment.p[0] : segment.p[last] - segment.p[last - i];
    const double l = length(d);
    return l * l <= still ? Point{} : d * (1 / l);
}

PathSegment sub_segment(const PathSegment& segment, double t0, double t1) {
    // The whole segment comes back without any rounding, so its ends still match its neighbours
    // exactly.
    if (t0 == 0 && t1 == 1) return segment;
    const Point from = evaluate(segment, t0), to = evaluate(segment, t1);
    const Point* p = segment.p;
    switch (segment.verb) {
        case Verb::Line:
            return line_segment(from, to);
        case Verb::Quad:
            return {Verb::Quad, {from, lerp(lerp(p[0], p[1], t0), lerp(p[1], p[2], t0), t1), to}};
        default: {
            // A cubic leaves its start with three times the step to its first control point, and
            // the piece runs through only t1 - t0 of the parameter. If t0 > t1 this is negative
            // and turns both handles around.
            const double third = (t1 - t0) / 3;
            return {Verb::Cubic,
                    {from, from + derivative(segment, t0) * third, to - derivative(segment, t1) * third, to}};
        }
    }
}

PathSegment reverse_segment(const PathSegment& segment) {
    PathSegment reversed = segment;
    // One more than verb_points, which does not count the start.
    std::reverse(reversed.p, reversed.p + verb_points(segment.verb) + 1);
    return reversed;
}

}  // namespace stage
