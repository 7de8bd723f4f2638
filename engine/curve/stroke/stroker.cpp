#include "curve/stroke/stroker.h"

#include "curve/stroke/dash.h"
#include "curve/stroke/side.h"

namespace stage {

namespace {

// Edges shorter than this part of the tolerance get no corner, as their direction means nothing.
constexpr double shortest_edge = 1e-6;
// Two curves that meet at less than a quarter of a degree count as one smooth curve.
constexpr double smooth_cosine = 0.99999;

// Ends a line that arrives with the given normal, from its right side to its left.
void add_cap(const Pen& pen, Cap cap, Point at, Point normal, std::vector<Point>& out) {
    const Point side = normal * pen.half, ahead = {side.y, -side.x};
    if (cap == Cap::Round) {
        add_arc(pen, at, -side, side, 1, out);
        return;
    }
    const Point reach = cap == Cap::Square ? ahead : Point{};
    out.push_back(at - side + reach);
    out.push_back(at + side + reach);
}

void add_dot(const Pen& pen, Cap cap, Point at, Polylines& out) {
    if (cap == Cap::Butt) return;
    add_cap(pen, cap, at, {0, 1}, out.points);
    if (cap == Cap::Round) out.points.pop_back();
    add_cap(pen, cap, at, {0, -1}, out.points);
    if (cap == Cap::Round) out.points.pop_back();
    out.end_line(true);
}

// Draws both sides of a subpath in one go, edge by edge.
class Stroker {
  public:
    void stroke_subpath(PathView subpath, const Pen& pen, StrokeCaps caps, Polylines& out) {
        pen_ = pen;
        right_ = &out.points;
        left_.clear();
        any_ = false;
        for (const PathSegment& segment : segments(subpath)) add_segment(segment);
        if (!any_) {
            if (subpath.verbs.size() > 1) add_dot(pen, caps.start, subpath.points.front(), out);
            return;
        }
        const bool closed = subpath.closed() && last_.from != first_.from;
        if (closed) {
            first_.smooth = dot(last_tangent_, first_tangent_) > smooth_cosine;
            add_sides(last_, first_);
            out.end_line(true);
        } else {
            add_cap(pen, caps.end, last_.from + last_.direction * last_.length, last_.end_normal, out.points);
        }
        out.points.insert(out.points.end(), left_.rbegin(), left_.rend());
        if (!closed) add_cap(pen, caps.start, first_.from, -first_.start_normal, out.points);
        out.end_line(true);
    }

  private:
    void add_segment(const PathSegment& segment) {
        if (segment.verb == Verb::Line) {
            steps_.clear();
            if (add_step(segment.p[0], segment.p[1]))
                begin_segment(edge(0), steps_[0].direction, steps_[0].direction);
            return;
        }
        curve_.clear();
        flatten_segment(segment, pen_.tolerance, curve_);
        steps_.clear();
        Point from = segment.start();
        for (const Point& to : curve_)
            if (add_step(from, to)) from = to;
        if (steps_.empty()) return;
        const Point tangent = segment_tangent(segment, 0), end_tangent = segment_tangent(segment, 1);
        Edge first = edge(0);
        turn_normal(first, tangent, first.start_normal);
        begin_segment(first, tangent, end_tangent);
        for (size_t i = 1; i < steps_.size(); ++i) add_bend(i);
        if (steps_.size() > 1) last_ = edge(steps_.size() - 1);
        turn_normal(last_, end_tangent, last_.end_normal);
    }

    // One of the lines that a curve is drawn with.
    struct Step {
        Point from, direction;
        double length;
    };

    // Returns false if the line is too short for its direction to matter.
    bool add_step(Point from, Point to) {
        const Point way = to - from;
        const double length = std::sqrt(dot(way, way));
        if (!(length > pen_.tolerance * shortest_edge)) return false;
        steps_.push_back({from, way * (1 / length), length});
        return true;
    }

    Edge edge(size_t i) const {
        const Step& step = steps_[i];
        const Point normal = left_of(step.direction);
        return {step.from, step.direction, step.length, normal, normal, i > 0};
    }

    // Adds both sides where step i of a curve begins: nearly always one point each, where they cross.
    void add_bend(size_t i) {
        const Step &before = steps_[i - 1], &after = steps_[i];
        const double cosine = dot(before.direction, after.direction), part = pen_.half / (1 + cosine);
        const double slide = std::abs(cross(before.direction, after.direction)) * part;
        if (cosine > 0 && 2 * slide <= std::min(before.length, after.length) &&
            part * (1 - cosine) <= 2 * pen_.tolerance) {
            const Point to_left = left_of(before.direction + after.direction) * part;
            right_->push_back(after.from - to_left);
            left_.push_back(after.from + to_left);
        } else {
            add_sides(edge(i - 1), edge(i));
        }
    }

    // Uses the curve's own normal instead of that of its first or last line, unless the pen is too wide for
    // it there.
    void turn_normal(const Edge& edge, Point tangent, Point& normal) const {
        const Point own = left_of(tangent);
        if (dot(tangent, edge.direction) > 0 &&
            2 * pen_.half * std::abs(dot(own, edge.direction)) <= edge.length)
            normal = own;
    }

    void begin_segment(Edge edge, Point tangent, Point end_tangent) {
        edge.smooth = any_ && dot(last_tangent_, tangent) > smooth_cosine;
        if (!any_) first_tangent_ = tangent;
        last_tangent_ = end_tangent;
        add_edge(edge);
    }

    void add_edge(const Edge& edge) {
        if (any_)
            add_sides(last_, edge);
        else
            first_ = edge;
        any_ = true;
        last_ = edge;
    }

    void add_sides(const Edge& before, const Edge& after) {
        add_corner(pen_, before, after, -1, *right_);
        add_corner(pen_, before, after, 1, left_);
    }

    Pen pen_;
    std::vector<Point>* right_ = nullptr;
    std::vector<Point> left_, curve_;
    std::vector<Step> steps_;
    bool any_ = false;
    Edge first_, last_;
    Point first_tangent_, last_tangent_;
};

// Each thread keeps one, so that thousands of strokes allocate nothing.
thread_local Stroker stroker;

}  // namespace

void stroke_path(PathView path, const StrokeStyle& style, StrokeCaps caps, const Affine& transform,
                 double tolerance, Polylines& out) {
    const double scale = largest_scale(transform);
    if (!(style.width > 0 && scale > 0)) return;
    const Pen pen = make_pen(style.width / 2, tolerance / scale, style.join, style.miter_limit);
    const size_t before = out.points.size();
    for (size_t i = 0, point = 0; i < path.verbs.size();) {
        // Does what split_subpaths does, without allocating.
        const size_t verb = i, first = point;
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
    if (style.dashes.empty()) return stroke_path(path, style, caps, transform, tolerance, out);
    stroke_path(dash_path(path, style.dashes, style.dash_offset), style, caps, transform, tolerance, out);
}

}  // namespace stage
