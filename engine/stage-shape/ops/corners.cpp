/*
 * Replaces a corner by a circular arc, optionally with an easing cubic on each side.
 * corner_smoothing_params first fits radius and smoothing into the available room and yields
 * distances along and across the edges. smooth_corner_curves then lays these out from the corner's
 * unit directions, so both must be given the same turn. The two remaining functions are small
 * geometric helpers that keep no state.
 */
#include "stage-shape/ops/corners.h"

#include <algorithm>

namespace stage {

CornerSmoothing corner_smoothing_params(double radius, double smoothing, double room, double turn) {
    const double tangent = std::tan(turn / 2);
    const double plain = std::min(std::max(room, 0.0), radius * tangent);  // extent without smoothing
    double part = std::clamp(smoothing, 0.0, 1.0);
    // The extent grows to plain · (1 + part) and must fit the room. With plain 10 and room 15, a
    // smoothing of 1 is reduced to 0.5.
    if (plain > 0) part = std::clamp(part, 0.0, std::max(room / plain - 1, 0.0));
    if (part < 1e-9) part = 0;
    // Too little room shrinks the circle: at a right angle, radius 10 with room 5 becomes 5.
    const double angle = part * turn / 2, fitted = plain / tangent;

    CornerSmoothing result;
    result.extent = std::min(plain * (1 + part), std::max(room, 0.0));
    result.c = fitted * std::tan(angle / 2) * std::cos(angle);
    result.d = fitted * (1 - std::cos(angle));
    // Chosen so that a + b + c ends exactly where the arc begins, measured along the edge.
    result.b = std::max(result.extent + fitted * std::sin(angle) - plain - result.c, 0.0) / 3;
    result.a = 2 * result.b;
    result.radius = fitted;
    result.smoothing = part;
    return result;
}

std::vector<PathSegment> smooth_corner_curves(const CornerSmoothing& s, const Corner& corner) {
    if (!(s.extent > 0 && s.radius > 0)) return {};
    const Point in = corner.in, out = corner.out;
    const double side = cross(in, out) >= 0 ? 1 : -1;  // side of the path where the circle lies
    const Point to_circle_in = Point{-in.y, in.x} * side, to_circle_out = Point{-out.y, out.x} * side;
    const Point start = corner.at - in * s.extent, end = corner.at + out * s.extent;
    const double reach = s.a + s.b + s.c;
    const bool eased = s.smoothing > 0 && s.d + reach > 0;
    const Point from = eased ? start + in * reach + to_circle_in * s.d : start;
    const Point to = eased ? end - out * reach + to_circle_out * s.d : end;

    std::vector<PathSegment> curves;
    if (eased) curves.push_back({Verb::Cubic, {start, start + in * s.a, start + in * (s.a + s.b), from}});
    // Both eased parts together take the share s.smoothing of the turn, and the arc keeps the
    // rest: 45° of 90° at 0.5.
    const double sweep = std::abs(corner.turn * (1 - s.smoothing));
    if (sweep > 1e-12) {
        const Point centre =
            corner.at - in * (s.radius * std::tan(corner.turn / 2)) + to_circle_in * s.radius;
        const double handle = s.radius * (4.0 / 3) * std::tan(sweep / 4) * side;
        const Point a = unit_vector(from - centre), b = unit_vector(to - centre);
        curves.push_back(
            {Verb::Cubic, {from, from + Point{-a.y, a.x} * handle, to - Point{-b.y, b.x} * handle, to}});
    }
    if (eased) curves.push_back({Verb::Cubic, {to, end - out * (s.a + s.b), end - out * s.a, end}});
    return curves;
}

bool corner_is_straight(const PathSegment& segment) {
    if (segment.verb == Verb::Line) return true;
    const PathSegment cubic = to_cubic(segment);
    const Point start = cubic.p[0], chord = cubic.p[3] - start;
    const double chord_length = length(chord);
    return std::all_of(cubic.p + 1, cubic.p + 3, [&](Point control) {
        const Point way = control - start;
        // Without a chord there is no direction to compare with, so the control points must lie at
        // the start as well.
        if (chord_length <= 1e-9) return length(way) <= 1e-9;
        const double along = dot(way, chord) / (chord_length * chord_length);
        return std::abs(cross(way, chord)) / chord_length <= std::max(chord_length, 1.0) * 1e-9 &&
               along >= -1e-9 && along <= 1 + 1e-9;
    });
}

Point unit_vector(Point p) {
    const double l = length(p);
    return l == 0 ? Point{} : Point{p.x / l, p.y / l};
}

}  // namespace stage
