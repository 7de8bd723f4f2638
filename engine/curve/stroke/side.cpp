#include "curve/stroke/side.h"

#include <algorithm>

namespace stage {

Pen make_pen(double half, double tolerance, Join join, double miter_limit) {
    Pen pen{half, miter_limit, join, tolerance};
    // A line across the angle 2a misses its circle by r·(1 - cos a). Limited to between a quarter turn and
    // 60,000 lines.
    const double miss = std::clamp(tolerance / half, 1e-9, 1 - std::sqrt(0.5));
    const double half_cos = 1 - miss, half_sin = std::sqrt(miss * (2 - miss));
    pen.step_cos = half_cos * half_cos - half_sin * half_sin;
    pen.step_sin = 2 * half_cos * half_sin;
    return pen;
}

void add_arc(const Pen& pen, Point centre, Point from, Point to, double turn, std::vector<Point>& out) {
    const double enough = dot(to, to) * pen.step_cos, sine = pen.step_sin * turn;
    out.push_back(centre + from);
    while (dot(from, to) < enough) {
        from = {from.x * pen.step_cos - from.y * sine, from.x * sine + from.y * pen.step_cos};
        out.push_back(centre + from);
    }
    out.push_back(centre + to);
}

namespace {

// Where the left sides of two edges cross, relative to the point where the edges meet. The right sides cross
// at the opposite point.
struct Crossing {
    Point at;
    bool reachable;  // lies on both edges, so it can serve as the inner side of the corner
    bool flat;       // can serve as the outer side as well
};

Crossing cross_sides(const Pen& pen, const Edge& before, const Edge& after) {
    const Point a = before.end_normal, b = after.start_normal;
    const double cosine = dot(a, b), sum = 1 + cosine;
    const Point at = (a + b) * (pen.half / sum);
    // Also false if the path turns back, as its sides never cross then.
    const bool reachable = 2 * std::abs(dot(at, before.direction)) <= before.length &&
                           2 * std::abs(dot(at, after.direction)) <= after.length && sum > 1e-9;
    return {at, reachable, reachable && pen.half * (1 - cosine) <= 2 * pen.tolerance * sum};
}

void add_outer_corner(const Pen& pen, const Edge& before, const Edge& after, Crossing crossing, double side,
                      std::vector<Point>& out) {
    const Point corner = after.from;
    const Point from = before.end_normal * (pen.half * side), to = after.start_normal * (pen.half * side);
    if (after.smooth || pen.join == Join::Round) return add_arc(pen, corner, from, to, -side, out);
    const double longest = pen.miter_limit * pen.half;
    // Written so that it is false for sides that never cross.
    const bool miter = pen.join == Join::Miter && dot(crossing.at, crossing.at) <= longest * longest;
    // Between two straight lines the tip alone is enough.
    const bool only_tip = miter && dot(from, before.direction) == 0 && dot(to, after.direction) == 0;
    if (!only_tip) out.push_back(corner + from);
    if (miter) out.push_back(corner + crossing.at * side);
    if (!only_tip) out.push_back(corner + to);
}

}  // namespace

void add_corner(const Pen& pen, const Edge& before, const Edge& after, double side, std::vector<Point>& out) {
    const Crossing crossing = cross_sides(pen, before, after);
    const bool left_turn = cross(before.end_normal, after.start_normal) > 0, outer = left_turn == (side < 0);
    if (crossing.flat || (!outer && crossing.reachable)) {
        out.push_back(after.from + crossing.at * side);
    } else if (outer) {
        add_outer_corner(pen, before, after, crossing, side, out);
    } else {
        out.push_back(after.from + before.end_normal * (pen.half * side));
        out.push_back(after.from);
        out.push_back(after.from + after.start_normal * (pen.half * side));
    }
}

}  // namespace stage
