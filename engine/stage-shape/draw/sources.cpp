// Turns sources into paths.
#include "base/match.h"
#include "curve/flatten.h"
#include "stage-shape/draw/primitives.h"
#include "stage-shape/geometry.h"

namespace stage {

namespace {

using Built = Result<Path, ShapeError>;

constexpr double radians = std::numbers::pi / 180;

// Checks for positive and finite numbers; a plain comparison would let NaN pass.
bool is_size(double value) {
    // Zero passes, NaN fails the first test and infinity the second.
    return value >= 0 && std::isfinite(value);
}

bool is_rect(const source::Rect& rect) {
    return is_finite(rect.center) && is_size(rect.width) && is_size(rect.height) &&
           is_size(rect.corners.tl) && is_size(rect.corners.tr) && is_size(rect.corners.br) &&
           is_size(rect.corners.bl);
}

Built build(const source::Rect& rect) {
    Path path;
    // A smoothing of NaN isn't equal to 0, so it takes the other branch, where the range check
    // rejects it.
    if (rect.smoothing == 0) {
        if (!is_rect(rect)) return fail("사각형 크기 또는 모서리");
        append_rect(path, rect);
    } else {
        if (!is_rect(rect) || !(rect.smoothing >= 0 && rect.smoothing <= 1))
            return fail("사각형 크기, 모서리 또는 스무딩");
        append_smoothed_rect(path, rect);
    }
    return path;
}

// Builds a full ring, a ring segment or a pie slice. A sweep of 0 gives an empty path, not an
// error.
Path build_arc(const source::Ellipse& ellipse) {
    constexpr double nearly_whole = 2 * std::numbers::pi - 1e-5;
    const Point centre = ellipse.center, radius = ellipse.radius, inner = radius * ellipse.inner;
    // Source angles count from the top, path angles from the x axis. A start of 0 becomes -90
    // degrees, the topmost point, and a sweep of 90 then ends at the right.
    const double start = (ellipse.start - 90) * radians, sweep = ellipse.sweep * radians;
    Path path;
    // A sweep this close to a full turn is drawn as one, so that no sliver or seam remains:
    // 359.9995 degrees count as whole, 359.999 don't.
    if (std::abs(sweep) >= nearly_whole) {
        const double turn = std::copysign(2 * std::numbers::pi, sweep);
        append_elliptical_arc(path, centre, radius, start, turn);
        // The inner ellipse runs the other way, so it cuts a hole under the nonzero fill rule as
        // well as under even-odd.
        if (ellipse.inner > 0) append_elliptical_arc(path, centre, inner, start, -turn);
    } else if (sweep != 0) {
        path.move_to(ellipse_point(centre, radius, start));
        append_arc_eighths(path, centre, radius, start, sweep);
        if (ellipse.inner > 0) {
            // Crosses to the inner arc at the end of the sweep and follows it back; closing the
            // path then draws the other straight edge.
            path.line_to(ellipse_point(centre, inner, start + sweep));
            append_arc_eighths(path, centre, inner, start + sweep, -sweep);
        } else {
            path.line_to(centre);
        }
        path.close();
    }
    return path;
}

Built build(const source::Ellipse& ellipse) {
    const Point radius = ellipse.radius;
    if (ellipse.whole()) {
        if (!(radius.x >= 0 && radius.y >= 0)) return fail("타원 반지름");
        Path path;
        append_ellipse(path, ellipse.center, radius);
        return path;
    }
    // This branch reads the angles and the inner ratio, so they are checked here. The branch above
    // uses only the centre and the radii.
    if (!is_finite(ellipse.center) || !is_size(radius.x) || !is_size(radius.y) ||
        !std::isfinite(ellipse.start) || !(std::abs(ellipse.sweep) <= 360) ||
        !(ellipse.inner >= 0 && ellipse.inner <= 1))
        return fail("호의 반지름, 각도 또는 안쪽 비율");
    return build_arc(ellipse);
}

Built build(const source::Polygon& polygon) {
    Path path;
    TRY(build_polygon_path(path, polygon));
    return path;
}

Built build(const PathValue& value) {
    const std::vector<PathPoint>& points = value.points;
    const bool finite = std::ranges::all_of(points, [](const PathPoint& point) {
        return is_finite(point.pos) && is_finite(point.handle_in) && is_finite(point.handle_out);
    });
    // One vertex alone has no side to draw.
    if (points.size() < 2 || points.size() > max_path_elements || !finite)
        return fail("베지어 정점 수 또는 핸들");
    Path path;
    path.move_to(points[0].pos);
    for (size_t i = 1; i < points.size(); ++i) append_vertex_curve(path, points[i - 1], points[i]);
    if (value.closed) {
        // Closing alone would draw a straight line and lose the handles of the last and first
        // vertex. Three vertices thus give two curves if open and three if closed.
        append_vertex_curve(path, points.back(), points[0]);
        path.close();
    }
    return path;
}

}  // namespace

Result<Path, ShapeError> build_shape_source_path(const PathSource& source) {
    // The argument type picks the overload, so each kind of geometry needs its own `build` above,
    // or this doesn't compile.
    Path path = TRY(match(source.geometry, [](const auto& geometry) { return build(geometry); }));
    if (source.transform != Affine{}) path.transform(source.transform);
    // The limits are checked after the transform, on the coordinates that the caller will get.
    TRY(check_path_limits(path));
    return source.reverse ? reverse_subpaths(path) : path;
}

}  // namespace stage
