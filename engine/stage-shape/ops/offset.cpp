/*
 * Offsets a path by treating its open and closed subpaths differently. OffsetSource flattens the
 * path once; open subpaths stay polylines that Parallel shifts corner by corner, while closed ones
 * are merged into one region whose contours are offset together. The distance and miter limit have
 * to pass check_offset before move is called, since move doesn't test them. offset_shape_paths
 * runs this sequence for a whole geometry.
 */
#include "stage-shape/ops/offset.h"

#include <algorithm>

#include "curve/measure.h"
#include "curve/stroke/side.h"
#include "stage-shape/ops/operators.h"

namespace stage {

namespace {

constexpr double max_distance = 1'000'000;
constexpr size_t max_arc_points = 1'000'000;  // for one open subpath
constexpr double largest_round_step = 0.08;   // radians

// Repeated points and opposite normals give a length near 0. They yield a zero vector here instead
// of a division by almost nothing.
Point unit_or_zero(Point p) {
    const double l = length(p);
    return l <= 1e-12 ? Point{} : p * (1 / l);
}

// Moves a polyline to its left by a signed distance.
class Parallel {
  public:
    Parallel(double distance, double miter_limit, Join join, double round_step)
        : distance_(distance), miter_limit_(miter_limit), join_(join), round_step_(round_step) {}

    // Needs at least two points, which from_path ensures. Assigning points_ discards what an
    // earlier call left, so one object can serve several lines.
    Result<std::vector<Point>, ShapeError> of(std::span<const Point> line) {
        Point before = normal(line, 0);
        points_ = {line[0] + before * distance_};
        for (size_t i = 1; i + 1 < line.size(); ++i) {
            const Point after = normal(line, i);
            TRY(add_corner(line[i], before, after));
            before = after;
        }
        points_.push_back(line.back() + before * distance_);
        return std::move(points_);
    }

  private:
    static Point normal(std::span<const Point> line, size_t i) {
        return unit_or_zero(left_of(line[i + 1] - line[i]));
    }

    Result<void, ShapeError> add_corner(Point at, Point before, Point after) {
        const Point middle = unit_or_zero(before + after);
        // Since middle halves the angle between the normals, this is the cosine of half the turn,
        // 0.707 for a right angle. The moved sides meet at distance / cosine along middle, so 2.83
        // away for a distance of 2.
        const double cosine = dot(after, middle),
                     sine = cross(before, after);  // of half the turn, and of the whole turn
        // Opposite normals cancel to a zero middle, which makes the cosine 0 and leaves no meeting
        // point. Otherwise a corner is outer if the line turns away from the side it is moved to.
        const bool turns_back = cosine <= 1e-6, outer = turns_back || distance_ * sine < 0;
        if (outer && join_ == Join::Round) return add_arc(at, before, after, sine);
        // The miter length is 1 / cosine, compared here without dividing. A huge limit could still
        // pass with a cosine near 0, so turns_back is tested as well.
        const bool miter = join_ == Join::Miter && miter_limit_ * cosine >= 1;
        if (!outer || (miter && !turns_back)) {
            points_.push_back(at + middle * (distance_ / cosine));
        } else {
            points_.push_back(at + before * distance_);
            points_.push_back(at + after * distance_);
        }
        return {};
    }

    Result<void, ShapeError> add_arc(Point at, Point before, Point after, double sine) {
        const double turn = std::atan2(sine, dot(before, after));
        const double steps = std::max(std::ceil(std::abs(turn) / round_step_), 1.0);
        // Checked before the loop, so that a tiny step can't fill the memory first.
        if (double(points_.size()) + steps > double(max_arc_points)) return fail("원호 분할 수 초과");
        for (double i = 0; i <= steps; ++i)
            points_.push_back(at + Affine::rotate(turn * i / steps).turn(before) * distance_);
        return {};
    }

    double distance_, miter_limit_;
    Join join_;
    double round_step_;
    std::vector<Point> points_;
};

// Drops areas that vanish because they are narrower than what both sides lose. Their sides would pass through
// each other, which costs the overlay quadratic time.
Polylines without_lost_areas(const Polylines& region, double distance) {
    if (distance > 0) return region;
    Polylines left;
    for (size_t i = 0; i < region.size(); ++i) {
        Box box;
        for (const Point& p : region[i]) box.add(p);
        const bool hole = signed_area(region[i]) < 0;
        // A 10 by 10 square at distance -5 is dropped, since 10 > 10 fails. Holes grow while the
        // area around them shrinks, so they stay.
        if (hole || std::min(box.width(), box.height()) > -distance * 2) left.append(region[i], true);
    }
    return left;
}

}  // namespace

Result<void, ShapeError> check_offset(double distance, double miter_limit) {
    // The comparisons are negated so that NaN is rejected too.
    if (!(std::abs(distance) <= max_distance) || !(miter_limit >= 0) || !std::isfinite(miter_limit))
        return fail("오프셋 경로 거리 또는 마이터 한도");
    return {};
}

Result<OffsetSource, ShapeError> OffsetSource::from_path(PathView path, double tolerance) {
    OffsetSource source;
    source.tolerance_ = tolerance;
    Polylines closed;
    for (const PathView& subpath : split_subpaths(path)) {
        std::vector<Point> points = TRY(flatten_path_checked(subpath, tolerance));
        if (subpath.closed() && points.size() >= 3) closed.append(points, true);
        if (!subpath.closed() && points.size() >= 2) source.open_.push_back(std::move(points));
    }
    source.region_ = overlay_contours(closed, FillRule::NonZero);
    return source;
}

Result<Path, ShapeError> OffsetSource::move(Join join, double distance, double miter_limit) const {
    // A chord over the angle s strays from a circle of radius r by about r * s * s / 8, so this
    // step keeps arcs within the tolerance. A tolerance of 0.08 gives 0.025 at distance 1000; at
    // distance 2 it would give 0.57, so the cap applies.
    const double step = std::min(std::sqrt(8 * tolerance_ / std::abs(distance)), largest_round_step);
    Polylines moved;
    Parallel parallel(distance, miter_limit, join, step);
    for (const std::vector<Point>& line : open_) moved.append(TRY(parallel.of(line)), false);
    Path path = polylines_to_path(moved);
    if (const Polylines region = without_lost_areas(region_, distance); !region.empty())
        path.append(contours_to_path(offset_contours(region, distance, {join, miter_limit, step})));
    // Checked again, since the sides of a sharp inner corner cross far away from it.
    TRY(check_path_limits(path));
    return path;
}

Result<void, ShapeError> offset_shape_paths(Geometry& geometry, Join join, double distance,
                                            double miter_limit) {
    // Comes before the early return, so a bad miter limit is an error even at distance 0.
    TRY(check_offset(distance, miter_limit));
    if (distance == 0) return {};
    std::vector<std::vector<Path>> moved;
    for (const GeometryItem& item : geometry) {
        std::vector<Path>& paths = moved.emplace_back();
        for (const Path& path : item.paths) {
            const OffsetSource source = TRY(OffsetSource::from_path(path, item.tolerance));
            paths.push_back(TRY(source.move(join, distance, miter_limit)));
        }
    }
    // Paths are replaced only after the last step that can fail.
    for (size_t i = 0; i < geometry.size(); ++i) geometry[i].paths = std::move(moved[i]);
    return {};
}

Result<void, ShapeError> apply(Geometry& geometry, const path_op::Offset& op) {
    return offset_shape_paths(geometry, op.join, op.amount, op.miter_limit);
}

}  // namespace stage
