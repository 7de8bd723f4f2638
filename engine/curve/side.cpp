/*
 * Finds the points that a stroke's sides need at a corner. make_pen turns a tolerance into the
 * sine and cosine of one arc step, make_joint works out what both sides of a corner share, and
 * add_joint writes the points of one side, with add_arc for round corners. A side of 1 or -1 picks
 * between opposite offsets from the corner.
 */
#include "curve/side.h"

#include <algorithm>

namespace stage {

Pen make_pen(double half, double tolerance, Join join, double miter_limit) {
    Pen pen{half, miter_limit, join, tolerance};
    // A line over the angle 2a misses its circle by r·(1 - cos a). Between a quarter turn and 60,000 lines.
    const double miss = std::clamp(tolerance / half, 1e-9, 1 - std::sqrt(0.5));
    // The sine comes from `miss` directly, as 1 - half_cos² would lose most digits for a tiny
    // miss. With half = 10 and tolerance = 0.1, miss is 0.01 and step_cos 0.9602, a step of about
    // 16 degrees.
    const double half_cos = 1 - miss, half_sin = std::sqrt(miss * (2 - miss));
    pen.step_cos = half_cos * half_cos - half_sin * half_sin;
    pen.step_sin = 2 * half_cos * half_sin;
    return pen;
}

Joint make_joint(const Pen& pen, const Edge& before, const Edge& after) {
    const Point a = before.end_normal, b = after.start_normal;
    const double cosine = dot(a, b), sum = 1 + cosine;
    Joint joint{after.from, a * pen.half, b * pen.half, {}, cross(a, b), false, false, after.smooth, false};
    // The path turns back and its sides never cross. `shared` stays 0, which add_joint takes as a
    // sign to add no miter.
    if (sum < 1e-9) return joint;
    // The point at distance `half` from both edges. For a right angle with normals (0, 1) and (1,
    // 0) and half = 1 it is (1, 1).
    joint.shared = (a + b) * (pen.half / sum);
    // The crossing may use up only half of each edge, so the corner at the other end has room for
    // its own.
    joint.short_way = 2 * std::abs(dot(joint.shared, before.direction)) <= before.length &&
                      2 * std::abs(dot(joint.shared, after.direction)) <= after.length;
    // The quotient (1 - cosine) / sum is the squared tangent of half the turn, so this limits how
    // far the crossing lies beyond `half` to the tolerance.
    joint.flat = joint.short_way && pen.half * (1 - cosine) <= 2 * pen.tolerance * sum;
    joint.straight = dot(a, before.direction) == 0 && dot(b, after.direction) == 0;
    return joint;
}

// `from` and `to` must be equally long, and `turn` is 1 or -1 for the direction. Steps go on until
// `to` is at most one step away, so the last line may be shorter and the arc ends exactly on `to`.
void add_arc(const Pen& pen, Point centre, Point from, Point to, double turn, std::vector<Point>& out) {
    const double enough = dot(to, to) * pen.step_cos, sine = pen.step_sin * turn;
    out.push_back(centre + from);
    while (dot(from, to) < enough) {
        from = {from.x * pen.step_cos - from.y * sine, from.x * sine + from.y * pen.step_cos};
        out.push_back(centre + from);
    }
    out.push_back(centre + to);
}

void add_joint(const Pen& pen, const Joint& joint, double side, std::vector<Point>& out) {
    const bool outer = (joint.turn > 0) == (side < 0);
    if (joint.flat || (!outer && joint.short_way)) {
        out.push_back(joint.at + joint.shared * side);
        return;
    }
    const Point before = joint.before * side, after = joint.after * side;
    if (outer && (joint.smooth || pen.join == Join::Round)) {
        add_arc(pen, joint.at, before, after, joint.turn > 0 ? 1 : -1, out);
        return;
    }
    const double longest = pen.miter_limit * pen.half;
    const bool miter = outer && pen.join == Join::Miter &&
                       dot(joint.shared, joint.shared) <= longest * longest && joint.shared != Point{};
    if (!miter || !joint.straight) out.push_back(joint.at + before);
    // Edges too short for their crossing are joined through the corner itself.
    if (!outer) out.push_back(joint.at);
    if (miter) out.push_back(joint.at + joint.shared * side);
    if (!miter || !joint.straight) out.push_back(joint.at + after);
}

}  // namespace stage
