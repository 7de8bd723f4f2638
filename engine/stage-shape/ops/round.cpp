// Cuts corners off with short arcs.
#include <algorithm>

#include "stage-shape/ops/corners.h"
#include "stage-shape/ops/operators.h"

namespace stage {

namespace {

// The length of a handle in a cubic quarter circle, relative to the distance to the corner.
constexpr double arc_handle = 0.551915;

// Where the arc begins and ends. Without an arc, all three points are the same.
struct Cut {
    Point in, corner, out;
};

Point towards(Point from, Point to, double radius) {
    const double l = distance(from, to);
    // At most half a side, so that the arcs at both ends don't overlap.
    return l < 1e-12 ? from : from + (to - from) * (std::min(radius, l / 2) / l);
}

Cut cut_corner(const PathSegment& before, const PathSegment& after, double radius) {
    const Point corner = after.start();
    const bool handle_in = before.verb != Verb::Line && to_cubic(before).p[2] != corner;
    const bool handle_out = after.verb != Verb::Line && to_cubic(after).p[1] != corner;
    if (handle_in || handle_out) return {corner, corner, corner};
    return {towards(corner, before.start(), radius), corner, towards(corner, after.end(), radius)};
}

// Adds the segment between two moved ends. A handle that was on an end moves with it.
void add_between(const PathSegment& segment, Point from, Point to, Path& out) {
    if (segment.verb == Verb::Line) return out.line_to(to);
    PathSegment cubic = to_cubic(segment);
    const Point start = cubic.start(), end = cubic.end();
    for (Point* control : {&cubic.p[1], &cubic.p[2]}) {
        if (*control == start)
            *control = from;
        else if (*control == end)
            *control = to;
    }
    out.cubic_to(cubic.p[1], cubic.p[2], to);
}

}  // namespace

void cut_corners(PathView subpath, const std::function<double(size_t)>& radius_of, Path& out) {
    std::vector<PathSegment> sides;
    for (const PathSegment& segment : segments(subpath)) sides.push_back(segment);
    if (sides.empty()) return out.append(subpath);

    const size_t count = sides.size();
    const bool closed = subpath.closed();
    std::vector<Cut> cuts(count);
    for (size_t i = 0; i < count; ++i) {
        const Point corner = sides[i].start();
        cuts[i] = i > 0 || closed ? cut_corner(sides[(i + count - 1) % count], sides[i], radius_of(i))
                                  : Cut{corner, corner, corner};
    }
    out.move_to(cuts[0].out);
    for (size_t i = 0; i < count; ++i) {
        if (i + 1 == count && !closed) {
            append_segment(out, sides[i]);
            break;
        }
        const Cut& next = cuts[(i + 1) % count];
        add_between(sides[i], cuts[i].out, next.in, out);
        if (next.in != next.out)
            out.cubic_to(lerp(next.in, next.corner, arc_handle), lerp(next.out, next.corner, arc_handle),
                         next.out);
    }
    if (closed) out.close();
}

Result<void, ShapeError> round_corners_alternating(Geometry& geometry, double outer, double inner) {
    if (!(outer >= 0 && inner >= 0) || !std::isfinite(outer) || !std::isfinite(inner))
        return fail("둥근 모서리 반지름");
    if (outer == 0 && inner == 0) return {};
    return rebuild_subpaths(
        geometry, [&](const GeometryItem&, PathView subpath, Path& out) -> Result<void, ShapeError> {
            cut_corners(
                subpath, [&](size_t corner) { return corner % 2 ? inner : outer; }, out);
            return {};
        });
}

Result<void, ShapeError> apply(Geometry& geometry, const path_op::RoundAlternating& op) {
    return round_corners_alternating(geometry, op.outer, op.inner);
}

Result<void, ShapeError> apply(Geometry& geometry, const path_op::Round& op) {
    return round_corners_alternating(geometry, op.radius, op.radius);
}

}  // namespace stage
