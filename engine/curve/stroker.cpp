/*
 * Turns a path into closed outlines, one subpath at a time. First the subpath becomes a list of
 * straight edges with their directions, lengths and normals; then the points of both sides are
 * added where neighbouring edges meet. The right side goes straight into the output, while the
 * left is collected apart and appended backwards. An open line becomes one loop with a cap at
 * either end, a closed one becomes two loops. All this happens in path units, and the transform is
 * applied last, to the new points only.
 */
#include "curve/stroker.h"

#include "curve/dash.h"
#include "curve/side.h"

namespace stage {

namespace {

// Edges shorter than this part of the tolerance have no direction worth a corner.
constexpr double shortest_edge = 1e-6;
// Two curves that meet at less than a quarter of a degree go on smoothly.
constexpr double smooth_cosine = 0.99999;

// The middle line of one subpath.
struct CentreLine {
    std::vector<Edge> edges;
    // Tangents of the curves themselves at both ends of the subpath. The last one also serves to
    // compare each segment with the one before it.
    Point first_tangent, last_tangent;
    std::vector<Point> points;  // of one curve

    // The tangents may stay, as the first segment that adds an edge sets both again.
    void clear() { edges.clear(); }

    void add_edge(Point from, Point to, double shortest, bool smooth) {
        const Point way = to - from;
        const double length = std::sqrt(dot(way, way));
        // Written this way round, the test also drops a length that is not a number.
        if (!(length > shortest)) return;
        const Point direction = way * (1 / length), normal = left_of(direction);
        edges.push_back({from, direction, length, normal, normal, smooth});
    }

    void add_segment(const PathSegment& segment, const Pen& pen) {
        const size_t first = edges.size();
        const double shortest = pen.tolerance * shortest_edge;
        Point start_tangent, end_tangent;
        if (segment.verb == Verb::Line) {
            add_edge(segment.p[0], segment.p[1], shortest, false);
            if (edges.size() == first) return;
            start_tangent = end_tangent = edges.back().direction;
        } else {
            points.clear();
            flatten_segment(segment, pen.tolerance, points);
            Point from = segment.start();
            for (const Point to : points) {
                const size_t before = edges.size();
                add_edge(from, to, shortest, true);
                // After a line that was too short, the next one starts from the old point, so tiny
                // steps add up instead of leaving a gap.
                if (edges.size() > before) from = to;
            }
            if (edges.size() == first) return;
            start_tangent = segment_tangent(segment, 0);
            end_tangent = segment_tangent(segment, 1);
            // If the curve is a single line, both calls change the same edge, one normal each.
            turn_normal(edges[first], start_tangent, pen.half, &Edge::start_normal);
            turn_normal(edges.back(), end_tangent, pen.half, &Edge::end_normal);
        }
        // Replaces the flag given above, and must run before last_tangent is overwritten. The
        // first edge has no predecessor yet; if the subpath is closed, its flag is set when the
        // ends are joined.
        edges[first].smooth = first > 0 && dot(last_tangent, start_tangent) > smooth_cosine;
        if (first == 0) first_tangent = start_tangent;
        last_tangent = end_tangent;
    }

    // A curve's own normal instead of that of its first or last line, unless the pen is too wide for it
    // there.
    static void turn_normal(Edge& edge, Point tangent, double half, Point Edge::*normal) {
        const Point own = left_of(tangent);
        // The second dot product is the sine of the angle between tangent and line. With half = 10
        // and a sine of 0.1 the line must be at least 2 long.
        if (dot(tangent, edge.direction) > 0 && 2 * half * std::abs(dot(own, edge.direction)) <= edge.length)
            edge.*normal = own;
    }
};

// The end of a line that arrives with the normal `normal`, from its right side to its left one.
void add_cap(const Pen& pen, Cap cap, Point at, Point normal, std::vector<Point>& out) {
    // With the normal {0, 1} and half = 5, side is {0, 5} and ahead is {5, 0}, the way the line
    // was going.
    const Point side = normal * pen.half, ahead = {side.y, -side.x};
    if (cap == Cap::Round) {
        add_arc(pen, at, -side, side, 1, out);
        return;
    }
    const Point reach = cap == Cap::Square ? ahead : Point{};
    out.push_back(at - side + reach);
    out.push_back(at + side + reach);
}

// Two caps back to back, for a subpath without length. At {5, 5} with half = 1 the square caps
// give {6, 4}, {6, 6}, {4, 6} and {4, 4}. A round cap ends where the other begins, so its last
// point is dropped.
void add_dot(const Pen& pen, Cap cap, Point at, Polylines& out) {
    if (cap == Cap::Butt) return;
    add_cap(pen, cap, at, {0, 1}, out.points);
    if (cap == Cap::Round) out.points.pop_back();
    add_cap(pen, cap, at, {0, -1}, out.points);
    if (cap == Cap::Round) out.points.pop_back();
    out.end_line(true);
}

struct Stroker {
    CentreLine centre;
    std::vector<Point> left;

    void add_sides(const Pen& pen, const Edge& before, const Edge& after, Polylines& out) {
        const Joint joint = make_joint(pen, before, after);
        add_joint(pen, joint, -1, out.points);
        add_joint(pen, joint, 1, left);
    }

    void stroke_subpath(PathView subpath, const Pen& pen, StrokeCaps caps, Polylines& out) {
        centre.clear();
        left.clear();
        for (const PathSegment& segment : segments(subpath)) centre.add_segment(segment, pen);
        std::vector<Edge>& edges = centre.edges;
        if (edges.empty()) {
            // A lone move draws nothing, but a line to the same place leaves a dot.
            if (subpath.verbs.size() > 1) add_dot(pen, caps.start, subpath.points.front(), out);
            return;
        }
        for (size_t i = 1; i < edges.size(); ++i) add_sides(pen, edges[i - 1], edges[i], out);
        const Edge &first = edges.front(), &last = edges.back();
        // A single edge has no other edge to meet, so it gets caps even if the subpath is closed.
        if (subpath.closed() && edges.size() > 1) {
            // `first` refers to this same edge, so the joint below sees the new flag.
            edges.front().smooth = dot(centre.last_tangent, centre.first_tangent) > smooth_cosine;
            add_sides(pen, last, first, out);
            out.end_line(true);
            out.points.insert(out.points.end(), left.rbegin(), left.rend());
        } else {
            // The right side is already in the output. This cap crosses over to the left side,
            // which leads back to the start, and the start cap with its reversed normal closes the
            // loop.
            add_cap(pen, caps.end, last.from + last.direction * last.length, last.end_normal, out.points);
            out.points.insert(out.points.end(), left.rbegin(), left.rend());
            add_cap(pen, caps.start, first.from, -first.start_normal, out.points);
        }
        out.end_line(true);
    }
};

// One for each thread, so that strokes by the thousand allocate nothing.
thread_local Stroker stroker;

}  // namespace

void stroke_path(PathView path, const StrokeStyle& style, StrokeCaps caps, const Affine& transform,
                 double tolerance, Polylines& out) {
    const double scale = largest_scale(transform);
    if (!(style.width > 0 && scale > 0)) return;
    const Pen pen = make_pen(style.width / 2, tolerance / scale, style.join, style.miter_limit);
    // The caller may already have outlines in `out`, which must not be transformed again.
    const size_t before = out.points.size();
    for (size_t i = 0, point = 0; i < path.verbs.size();) {
        // split_subpaths without its memory.
        const size_t verb = i, first = point;
        // The first verb is taken without a test, as a subpath begins with the very Move that ends
        // the one before.
        do point += verb_points(path.verbs[i++]);
        while (i < path.verbs.size() && path.verbs[i] != Verb::Move);
        stroker.stroke_subpath(
            {path.verbs.subspan(verb, i - verb), path.points.subspan(first, point - first)}, pen, caps, out);
    }
    if (transform != Affine{})
        for (size_t i = before; i < out.points.size(); ++i) out.points[i] = transform * out.points[i];
}

void stroke_path(PathView path, const StrokeStyle& style, const Affine& transform, double tolerance,
                 Polylines& out) {
    const StrokeCaps caps{style.cap, style.cap};
    // Dashes are cut before the transform, so their lengths are in path units like the width.
    if (style.dashes.empty()) return stroke_path(path, style, caps, transform, tolerance, out);
    stroke_path(dash_path(path, style.dashes, style.dash_offset), style, caps, transform, tolerance, out);
}

// Does not read the dashes or the cap of the style. Without a transform the tolerance is in path
// units.
Path stroke_outline(PathView path, const StrokeStyle& style, StrokeCaps caps, double tolerance) {
    Polylines out;
    stroke_path(path, style, caps, {}, tolerance, out);
    return polylines_to_path(out);
}

}  // namespace stage
