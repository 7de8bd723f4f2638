/*
 * Appends outlines to a path that the caller owns, as straight lines and cubics. Plain rectangles
 * shrink all their radii by one common factor, while smoothed ones settle the corners one after
 * the other, so that a small corner need not shrink with a large one. Both kinds of arc go through
 * one routine that needs a current point; the wrappers decide how many cubics it adds and whether
 * the arc is a subpath of its own. Only the polygon builder checks its input, before it touches
 * the path; the other functions take their numbers as given.
 */
#include "stage-shape/draw/primitives.h"

#include <algorithm>
#include <array>

#include "stage-kinds/shapes.h"
#include "stage-shape/ops/corners.h"

namespace stage {

// ---- Rectangles

CornerRadii fit_rect_corners(const source::Rect& rect) {
    const CornerRadii& r = rect.corners;
    // The tightest side sets the factor for all four corners, which keeps their proportions. With
    // a width of 100, a height of 40 and radii of 30, the short sides give 40 / 60, so each radius
    // becomes 20. Starting at 1 means that radii are never enlarged.
    double factor = 1;
    const auto fit_side = [&](double side, double radii) {
        // A side without rounded corners sets no limit, and skipping it avoids a division by zero.
        if (radii > 0) factor = std::min(factor, side / radii);
    };
    fit_side(rect.width, r.tl + r.tr);
    fit_side(rect.height, r.tr + r.br);
    fit_side(rect.width, r.br + r.bl);
    fit_side(rect.height, r.tl + r.bl);
    return {r.tl * factor, r.tr * factor, r.br * factor, r.bl * factor};
}

namespace {

// For each corner in the order of CornerRadii, the corner at the other end of each of its sides.
constexpr size_t across[] = {1, 0, 3, 2}, down[] = {3, 2, 1, 0};

using Radii = std::array<double, 4>;

Radii as_array(const CornerRadii& r) {
    return {r.tl, r.tr, r.br, r.bl};
}

// How much of a side a corner gets when it shares the side in proportion to the radii.
double share_of(double side, double radius, double neighbour) {
    // At least one of the two radii must be positive, or this divides zero by zero. Both callers
    // skip corners with a radius of 0 first.
    return side * radius / (radius + neighbour);
}

}  // namespace

CornerRadii resolve_rect_corner_radii(const CornerRadii& radii, double width, double height) {
    const Radii wished = as_array(radii);
    // Equal radii need no sharing: each corner can have up to half of the shorter side.
    if (std::ranges::all_of(wished, [&](double r) { return r == wished[0]; })) {
        const double fitted = std::min(wished[0], std::min(width, height) * 0.5);
        return {fitted, fitted, fitted, fitted};
    }
    // Larger corners go first, and each later one gets what its fixed neighbours have left. In a
    // rectangle of 100 by 60 with radii tl 80, tr 40 and bl 40, tl gets min(80, 66.7, 40) = 40.
    // Then tr has 100 - 40 = 60 to itself and keeps its 40, while bl is left with 60 - 40 = 20.
    // One common factor would have cut tr to 20 as well.
    std::array<size_t, 4> order{0, 1, 2, 3};
    std::ranges::stable_sort(order, [&](size_t a, size_t b) { return wished[a] > wished[b]; });
    Radii fitted{};
    std::array<bool, 4> fixed{};
    for (const size_t i : order) {
        const auto room = [&](double side, size_t neighbour) {
            return fixed[neighbour] ? side - fitted[neighbour] : share_of(side, wished[i], wished[neighbour]);
        };
        if (wished[i] > 0)
            fitted[i] = std::max(std::min({wished[i], room(width, across[i]), room(height, down[i])}), 0.0);
        // Corners with a radius of 0 are marked too, though they come last in the order.
        fixed[i] = true;
    }
    return {fitted[0], fitted[1], fitted[2], fitted[3]};
}

void append_rect(Path& path, const source::Rect& rect) {
    const CornerRadii r = fit_rect_corners(rect);
    const Point half{rect.width / 2, rect.height / 2}, from = rect.center - half, to = rect.center + half;
    // Control points are placed from the sharp corner here, not from the ends of the curve, hence
    // the complement of the handle length.
    constexpr double k = 1 - quarter_handle;
    // The path starts behind the top left corner, so that this corner's curve comes last and ends
    // at the starting point.
    path.move_to({from.x + r.tl, from.y});
    path.line_to({to.x - r.tr, from.y});
    if (r.tr > 0) path.cubic_to({to.x - k * r.tr, from.y}, {to.x, from.y + k * r.tr}, {to.x, from.y + r.tr});
    path.line_to({to.x, to.y - r.br});
    if (r.br > 0) path.cubic_to({to.x, to.y - k * r.br}, {to.x - k * r.br, to.y}, {to.x - r.br, to.y});
    path.line_to({from.x + r.bl, to.y});
    if (r.bl > 0) path.cubic_to({from.x + k * r.bl, to.y}, {from.x, to.y - k * r.bl}, {from.x, to.y - r.bl});
    path.line_to({from.x, from.y + r.tl});
    if (r.tl > 0)
        path.cubic_to({from.x, from.y + k * r.tl}, {from.x + k * r.tl, from.y}, {from.x + r.tl, from.y});
    path.close();
}

void append_smoothed_rect(Path& path, const source::Rect& rect) {
    const Point half{rect.width / 2, rect.height / 2}, from = rect.center - half, to = rect.center + half;
    const Radii radii = as_array(resolve_rect_corner_radii(rect.corners, rect.width, rect.height));
    const Point at[] = {from, {to.x, from.y}, to, {from.x, to.y}};
    constexpr Point directions[] = {{1, 0}, {0, 1}, {-1, 0}, {0, -1}};  // of the side after each corner
    CornerSmoothing shapes[4];
    for (size_t i = 0; i < 4; ++i) {
        if (radii[i] == 0) continue;
        // The shares of two neighbours add up to the side, so their curves can't overlap: on a
        // side of 100, radii of 30 and 10 get 75 and 25. The tighter of the corner's two sides
        // counts.
        const double room = std::min(share_of(rect.width, radii[i], radii[across[i]]),
                                     share_of(rect.height, radii[i], radii[down[i]]));
        shapes[i] = corner_smoothing_params(radii[i], rect.smoothing, room);
    }
    path.move_to(from + directions[0] * shapes[0].extent);
    // The top left corner comes last because the path starts at the end of its curve. The side
    // that leads into corner i is the one after the previous corner, hence (i + 3) % 4.
    for (const size_t i : {1, 2, 3, 0}) {
        const Corner corner{at[i], directions[(i + 3) % 4], directions[i], std::numbers::pi / 2};
        const Point begin = corner.at - corner.in * shapes[i].extent;
        // If two corners use up the whole side between them, the previous curve already ends here
        // and no line of zero length is added.
        if (path.points.back() != begin) path.line_to(begin);
        for (const PathSegment& curve : smooth_corner_curves(shapes[i], corner)) append_segment(path, curve);
    }
    path.close();
}

// ---- Round figures

void append_ellipse(Path& path, Point c, Point r) {
    // Starts at the top and passes the right, bottom and left points, with one cubic for each
    // quarter.
    const Point k = r * quarter_handle;
    path.move_to({c.x, c.y - r.y});
    path.cubic_to({c.x + k.x, c.y - r.y}, {c.x + r.x, c.y - k.y}, {c.x + r.x, c.y});
    path.cubic_to({c.x + r.x, c.y + k.y}, {c.x + k.x, c.y + r.y}, {c.x, c.y + r.y});
    path.cubic_to({c.x - k.x, c.y + r.y}, {c.x - r.x, c.y + k.y}, {c.x - r.x, c.y});
    path.cubic_to({c.x - r.x, c.y - k.y}, {c.x - k.x, c.y - r.y}, {c.x, c.y - r.y});
    path.close();
}

Point ellipse_point(Point centre, Point radius, double angle) {
    return centre + Point{radius.x * std::cos(angle), radius.y * std::sin(angle)};
}

namespace {

void append_arc(Path& path, Point centre, Point radius, double start, double sweep, int cubics) {
    // This handle length suits any step: a quarter turn gives 4/3 * tan(pi/8) = 0.5523, the same
    // as quarter_handle. A negative sweep makes it negative too, which turns the tangents round to
    // match the direction.
    const double step = sweep / cubics, handle = 4.0 / 3 * std::tan(step / 4);
    const auto tangent = [&](double angle) {
        return Point{-radius.x * std::sin(angle), radius.y * std::cos(angle)} * handle;
    };
    for (int i = 0; i < cubics; ++i) {
        // The last cubic takes its end from the whole sweep, so that rounding in the steps doesn't
        // move the end of the arc.
        const double from = start + step * i, to = i + 1 == cubics ? start + sweep : from + step;
        const Point end = ellipse_point(centre, radius, to);
        path.cubic_to(ellipse_point(centre, radius, from) + tangent(from), end - tangent(to), end);
    }
}

}  // namespace

void append_elliptical_arc(Path& path, Point centre, Point radius, double start, double sweep) {
    // One cubic covers at most a quarter turn, so 100 degrees need two. The small tolerance keeps
    // rounding from adding a fifth cubic to a full turn, and the minimum of one below avoids a
    // division by zero for an empty sweep.
    const double quarters = std::ceil(std::abs(sweep) / (std::numbers::pi / 2) - 1e-9);
    path.move_to(ellipse_point(centre, radius, start));
    append_arc(path, centre, radius, start, sweep, std::max(int(quarters), 1));
    path.close();
}

void append_arc_eighths(Path& path, Point centre, Point radius, double start, double sweep) {
    // The number of cubics doesn't depend on the sweep: 90 degrees are split into eight pieces of
    // 11.25. Without a move or a close, the arc can be one part of a longer subpath.
    append_arc(path, centre, radius, start, sweep, 8);
}

// ---- Polygons and free paths

Result<void, ShapeError> build_polygon_path(Path& path, const source::Polygon& polygon) {
    constexpr uint32_t least_points = 3;
    // The negated comparisons also reject NaN.
    if (polygon.points < least_points || polygon.points > max_shape_pieces || !(polygon.radius >= 0) ||
        !(polygon.inner.value_or(0) >= 0))
        return fail("다각형의 꼭짓점 수 또는 반지름");
    // An inner radius puts a second corner between each two points, so a star with 5 points has 10
    // corners, 36 degrees apart. Those with odd numbers take the inner radius.
    const uint32_t corners = polygon.inner ? polygon.points * 2 : polygon.points;
    for (uint32_t i = 0; i < corners; ++i) {
        const double angle = polygon.rotation * std::numbers::pi / 180 + i * 2 * std::numbers::pi / corners;
        const double radius = i % 2 ? polygon.inner.value_or(polygon.radius) : polygon.radius;
        // Sine and negated cosine measure the angle from straight up, and it grows clockwise. Four
        // points with a rotation of 45 thus begin at the upper right and form an upright square.
        const Point corner = polygon.center + Point{std::sin(angle), -std::cos(angle)} * radius;
        i == 0 ? path.move_to(corner) : path.line_to(corner);
    }
    path.close();
    return {};
}

void append_vertex_curve(Path& path, const PathPoint& from, const PathPoint& to) {
    // Handles are offsets from their own vertex, so two zero handles mean a straight side, which
    // needs no cubic.
    if (from.handle_out == Point{} && to.handle_in == Point{}) return path.line_to(to.pos);
    path.cubic_to(from.pos + from.handle_out, to.pos + to.handle_in, to.pos);
}

}  // namespace stage
