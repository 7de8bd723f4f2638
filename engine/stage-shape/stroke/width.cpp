/*
 * Draws strokes of changing width as a set of polygons that may overlap. Each subpath is flattened
 * and closed by repeating its first point, then WidthWalk places samples that carry a position and
 * half a width. Each dash, or the whole subpath, is cut out of these samples and passed to
 * PieceOutliner. That draws a strip along each smooth part, with separate polygons for joins and
 * caps. All pieces are added to one Polylines, and the size limits count what is already in it.
 */
#include "stage-shape/stroke/width.h"

#include <algorithm>

#include "curve/flatten.h"
#include "curve/stroke/side.h"
#include "stage-shape/ops/corners.h"
#include "stage-shape/stroke/dashes.h"
#include "stage-shape/stroke/markers.h"

namespace stage {

namespace {

constexpr double walk_tolerance = 0.001;
// Counts the samples of all subpaths together, before dashes cut them up.
constexpr size_t max_samples = 999'999;

struct WidthSample {
    double length;  // from the start of the subpath
    Point at;
    double half;  // half the width
};

// ---- Samples

// Samples a subpath wherever its direction changes or its width starts to change at another rate.
class WidthWalk {
  public:
    // In a closed subpath, the last point repeats the first.
    WidthWalk(std::span<const Point> points, std::span<const WidthPoint> widths, double half) {
        std::vector<double> lengths{0};
        for (size_t i = 1; i < points.size(); ++i)
            lengths.push_back(lengths.back() + distance(points[i - 1], points[i]));
        const double total = lengths.back();
        // Interpolates between the two nearest width points and keeps the first or last factor
        // beyond them. The points must be sorted with distinct positions, and there must be at
        // least one.
        const auto half_at = [&](double length) {
            const double x = length / total;
            const auto next = std::ranges::lower_bound(widths, x, {}, &WidthPoint::position);
            if (next == widths.begin()) return half * next->factor;
            if (next == widths.end()) return half * widths.back().factor;
            const WidthPoint& before = next[-1];
            const double t = (x - before.position) / (next->position - before.position);
            return half * (before.factor + (next->factor - before.factor) * t);
        };
        auto width = widths.begin();
        for (size_t i = 0; i < points.size(); ++i) {
            // Adds the width points that lie strictly inside the edge leading to point i. One that
            // falls exactly on a point of the path is skipped, as that point gets a sample of its
            // own with the same width.
            for (; width != widths.end() && width->position * total < lengths[i]; ++width) {
                const double length = width->position * total;
                if (i == 0 || length <= lengths[i - 1]) continue;
                const double t = (length - lengths[i - 1]) / (lengths[i] - lengths[i - 1]);
                samples_.push_back({length, lerp(points[i - 1], points[i], t), half * width->factor});
            }
            // Repeated points are left out, so the lengths of the samples strictly increase and
            // between() can divide by their differences. A subpath without length gets a single
            // sample, for which nothing is drawn.
            if (i == 0 || lengths[i] > lengths[i - 1])
                samples_.push_back({lengths[i], points[i], half_at(lengths[i])});
        }
    }

    double length() const { return samples_.back().length; }
    size_t size() const { return samples_.size(); }

    // A stretch may run past the end of a closed subpath. With a length of 400, one from 300 to
    // 450 adds 300 to 400 and then 0 to 50, as one continuous piece.
    void add(const Stretch& stretch, std::vector<WidthSample>& out) const {
        add_part(stretch.from, std::min(stretch.to, length()), out);
        if (stretch.to > length()) add_part(0, stretch.to - length(), out);
    }

  private:
    // When a part continues the one before, samples that are there already aren't repeated.
    void add_part(double from, double to, std::vector<WidthSample>& out) const {
        const auto push = [&](const WidthSample& sample) {
            if (out.empty() || out.back().at != sample.at) out.push_back(sample);
        };
        // The first sample beyond `from`, so that a start exactly on a sample gives that sample
        // and doesn't repeat it in the loop.
        const auto first = std::ranges::upper_bound(samples_, from, {}, &WidthSample::length);
        push(between(first, from));
        auto next = first;
        for (; next != samples_.end() && next->length < to; ++next) push(*next);
        push(between(next, to));
    }

    WidthSample between(std::vector<WidthSample>::const_iterator next, double length) const {
        // `next` must be the first sample at or after `length`. Beyond either end, the outermost
        // sample is used.
        if (next == samples_.end()) return samples_.back();
        if (next == samples_.begin()) return samples_.front();
        const WidthSample& before = next[-1];
        const double t = (length - before.length) / (next->length - before.length);
        return {length, lerp(before.at, next->at, t), before.half + (next->half - before.half) * t};
    }

    std::vector<WidthSample> samples_;
};

// ---- Polygons

// Draws both sides of a piece for as long as it is smooth, and starts again at corners.
class PieceOutliner {
  public:
    PieceOutliner(const StrokeStyle& style, double tolerance, Polylines& out)
        : style_(style), tolerance_(tolerance), out_(out) {}

    // In a closed piece, the last sample repeats the first.
    Result<void, ShapeError> outline(std::span<const WidthSample> samples, bool closed) {
        // A single sample has no direction, so it gets no caps either.
        if (samples.size() < 2) return {};
        const size_t edges = samples.size() - 1;
        const auto edge = [&](size_t i) { return samples[i + 1].at - samples[i].at; };
        // The indices wrap around, so in a closed piece the corner at 0 and the one at `edges` are
        // the same, between the last edge and the first.
        const auto corner_before = [&](size_t i) -> Joint {
            const Point direction = unit_vector(edge(i % edges));
            if (!closed && (i == 0 || i == edges)) return {direction, direction, left_of(direction)};
            return joint(edge((i + edges - 1) % edges), edge(i % edges), samples[i].half);
        };
        Joint before = corner_before(0);
        if (!closed) TRY(add_cap(samples[0], -before.out));
        for (size_t i = 0; i < edges; ++i) {
            if (out_.points.size() + out_.size() >= max_path_elements) return fail("테이퍼 경로 크기 초과");
            // An open piece has no edge after its last sample. The wrapped index would give the
            // direction of the first edge, so the last one is continued straight instead.
            const Joint after = !closed && i + 1 == edges ? Joint{before.out, before.out, left_of(before.out)}
                                                          : corner_before(i + 1);
            // An empty side means that a new strip begins here. Otherwise, the end of the previous
            // edge already serves as the start of this one.
            if (right_.empty()) add_side(samples[i], before.shared.value_or(left_of(before.out)));
            add_side(samples[i + 1], after.shared.value_or(left_of(after.in)));
            // At a real corner the strip ends square to its edge, and the join fills the gap
            // before the next strip. Joins are added only after an edge, so the corner at the
            // start of a closed piece gets its join once, at the end.
            if (!after.shared) {
                end_strip();
                TRY(add_join(samples[i + 1], after));
            }
            before = after;
        }
        end_strip();
        if (!closed) TRY(add_cap(samples.back(), before.in));
        return {};
    }

  private:
    struct Joint {
        Point in, out;                // unit directions before and after it
        std::optional<Point> shared;  // points across the stroke if both sides continue smoothly
    };

    static Joint joint(Point before, Point after, double half) {
        constexpr double smooth_cosine = 0.995;
        Joint joint{unit_vector(before), unit_vector(after), {}};
        const double cosine = dot(joint.in, joint.out), sum = 1 + cosine;
        // Turns of more than about 5.7 degrees count as corners and get a join.
        if (cosine < smooth_cosine) return joint;
        // Uses the middle between both normals. On the inner side it must not reach past the middle of the
        // shorter edge.
        const double reach = half * std::abs(cross(joint.in, joint.out)) / sum;
        // The shared vector is longer than 1 by 1 / cos(turn / 2), which keeps both edges at the
        // full half width through the bend.
        if (reach * 2 <= std::min(length(before), length(after)))
            joint.shared = left_of(joint.in + joint.out) * (1 / sum);
        return joint;
    }

    void add_side(const WidthSample& sample, Point across) {
        right_.push_back(sample.at - across * sample.half);
        left_.push_back(sample.at + across * sample.half);
    }

    void end_strip() {
        if (right_.empty()) return;
        // The right side runs forwards and the left side backwards, which gives one closed
        // polygon. Clearing both marks the start of a new strip.
        right_.insert(right_.end(), left_.rbegin(), left_.rend());
        out_.append(right_, true);
        right_.clear();
        left_.clear();
    }

    Result<double, ShapeError> arc_steps(double angle, double radius) const {
        // A chord over an angle a is about radius * a * a / 8 away from the arc, which this keeps
        // within the tolerance. With radius 5 and tolerance 0.01, a full circle takes 50 steps.
        // Infinity and NaN fail the check below.
        const double steps = std::ceil(std::abs(angle) * std::sqrt(radius / (8 * tolerance_)));
        if (!(steps <= double(max_path_elements))) return fail("둥근 끝 또는 이음 분할 수 초과");
        return steps;
    }

    Result<void, ShapeError> add_join(const WidthSample& sample, const Joint& joint) {
        const double turn = std::atan2(cross(joint.in, joint.out), dot(joint.in, joint.out));
        const double radius = sample.half, side = turn > 0 ? -1 : 1;  // side of the path with the gap
        // Without width or turn there is no gap to fill.
        if (radius == 0 || turn == 0) return {};
        const Point from = left_of(joint.in) * (radius * side), to = left_of(joint.out) * (radius * side);
        std::vector<Point> wedge{sample.at, sample.at + from};
        if (style_.join == Join::Round) {
            // A least number of steps that doesn't depend on the tolerance, so that a coarse one
            // still gives a round join.
            const double least = std::ceil(2 * std::abs(turn) * std::sqrt(radius));
            const double steps = std::max({TRY(arc_steps(turn, radius)), least, 1.0});
            // The wedge has its centre, its two ends and steps - 1 points between them, which is
            // steps + 2. The polygon itself counts as one more.
            if (double(out_.points.size() + out_.size()) + steps + 3 > double(max_path_elements))
                return fail("둥근 이음 경로 크기 초과");
            for (double i = 1; i < steps; ++i)
                wedge.push_back(sample.at + Affine::rotate(turn * i / steps).turn(from));
        } else if (const double cosine = std::cos(turn / 2);
                   style_.join == Join::Miter && cosine > 1e-8 && cosine * style_.miter_limit >= 1) {
            // The tip lies where the two outer edges meet: with radius 5 and a right angle, 5 /
            // 0.707 = 7.07 from the corner. A miter beyond the limit is left out, which leaves a
            // bevel. Near a half turn, `from` and `to` cancel out and give no direction, so that
            // is excluded too.
            wedge.push_back(sample.at + unit_vector(from + to) * (radius / cosine));
        }
        wedge.push_back(sample.at + to);
        append_oriented_polygon(out_, wedge);
        return {};
    }

    // `direction` points out of the stroke.
    Result<void, ShapeError> add_cap(const WidthSample& sample, Point direction) {
        const double radius = sample.half;
        // Where the width has shrunk to 0, no cap is drawn.
        if (radius == 0 || style_.cap == Cap::Butt) return {};
        const Point across = left_of(direction) * radius, ahead = direction * radius;
        if (style_.cap == Cap::Square) {
            append_oriented_polygon(out_, std::array{sample.at - across, sample.at - across + ahead,
                                                     sample.at + across + ahead, sample.at + across});
            return {};
        }
        // A round cap is a full circle around the end. Its inner half overlaps the strip, so only
        // the outer half adds to the area.
        const double steps =
            std::max({TRY(arc_steps(2 * std::numbers::pi, radius)), std::ceil(10 * std::sqrt(radius)), 8.0});
        if (double(out_.points.size() + out_.size()) + steps >= double(max_path_elements))
            return fail("둥근 끝 경로 크기 초과");
        std::vector<Point> circle;
        for (double i = 0; i < steps; ++i)
            circle.push_back(sample.at + Affine::rotate(2 * std::numbers::pi * i / steps).turn(across));
        append_oriented_polygon(out_, circle);
        return {};
    }

    const StrokeStyle& style_;
    double tolerance_;
    Polylines& out_;
    // The two sides of the strip being drawn. They have equal lengths, and both are empty between
    // strips.
    std::vector<Point> right_, left_;
};

}  // namespace

Result<Polylines, ShapeError> build_variable_stroke(PathView path, const StrokeStyle& style,
                                                    std::span<const WidthPoint> widths, double tolerance) {
    Polylines outline;
    PieceOutliner outliner(style, tolerance, outline);
    size_t samples = 0;
    uint64_t dash_count = 0;
    for (const PathView& subpath : split_subpaths(path)) {
        // Lengths, widths and dashes are all measured along these points, so they are placed at
        // least this finely even if the outline may be coarser.
        std::vector<Point> points = TRY(flatten_path_checked(subpath, std::min(walk_tolerance, tolerance)));
        const bool closed = subpath.closed();
        // Adds the closing edge. If the first point is there already, the edge has no length and
        // WidthWalk skips it.
        if (closed && !points.empty()) points.push_back(points.front());
        if (points.size() < 2) continue;
        const WidthWalk walk(points, widths, style.width / 2);
        samples += walk.size();
        if (samples > max_samples) return fail("테이퍼 분할 수 초과");
        std::vector<Stretch> dashes{{0, walk.length()}};
        if (!style.dashes.empty()) dashes = TRY(lay_dashes(style, walk.length(), closed, {}, dash_count));
        for (const Stretch& dash : dashes) {
            std::vector<WidthSample> piece;
            walk.add(dash, piece);
            // Dashes have ends even on a closed subpath, so only an undashed one is drawn without
            // caps.
            TRY(outliner.outline(piece, closed && style.dashes.empty()));
        }
    }
    return outline;
}

}  // namespace stage
