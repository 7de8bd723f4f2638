/*
 * Builds the border as the area between a larger and a smaller rounded rectangle. The widths are
 * split into an outward and an inward share, and each share moves the sides and changes the corner
 * radii, so corners become quarter ellipses where adjacent sides differ. Everything is computed in
 * the rectangle's own coordinates and transformed at the end. rect_source_for_sides has to supply
 * the rectangle, because the larger outline relies on radii that already fit.
 */
#include "stage-shape/stroke/sides.h"

#include <algorithm>
#include <array>

#include "curve/overlay.h"
#include "stage-shape/draw/primitives.h"

namespace stage {

namespace {

// A hole that is narrower or lower than this counts as no hole.
constexpr double least_size = 1e-9;
constexpr double least_radius = 1e-12;

// A rectangle whose corners are quarter ellipses.
struct RoundedRect {
    Point from, to;
    std::array<Point, 4> radii;  // clockwise from the upper left corner
};

Path build_rounded_rect_path(const RoundedRect& rect) {
    const auto& [tl, tr, br, bl] = rect.radii;
    const Point from = rect.from, to = rect.to;
    // Starts with the upper right corner and ends with the upper left one, where the path began.
    // Each corner is entered at `begin` and left at `end`.
    const struct {
        Point begin, control, end;  // for each corner
    } corners[] = {
        {{to.x - tr.x, from.y}, {to.x, from.y}, {to.x, from.y + tr.y}},
        {{to.x, to.y - br.y}, to, {to.x - br.x, to.y}},
        {{from.x + bl.x, to.y}, {from.x, to.y}, {from.x, to.y - bl.y}},
        {{from.x, from.y + tl.y}, from, {from.x + tl.x, from.y}},
    };
    Path path;
    path.move_to({from.x + tl.x, from.y});
    for (const auto& [begin, corner, end] : corners) {
        // If two radii use up a whole side, the next corner begins where the last one ended, and a
        // line would have no length.
        const Point gap = begin - path.points.back();
        if (std::abs(gap.x) > least_radius || std::abs(gap.y) > least_radius) path.line_to(begin);
        if (begin != end)
            path.cubic_to(lerp(begin, corner, quarter_handle), lerp(end, corner, quarter_handle), end);
    }
    path.close();
    return path;
}

// A corner with only one radius would be cut off diagonally instead, so it stays sharp.
void drop_flat_corners(std::array<Point, 4>& radii) {
    for (Point& r : radii)
        if (!(r.x > least_radius && r.y > least_radius)) r = {};
}

struct Sides {
    Point from, to;               // how far the upper left and the lower right corner move out
    std::array<Point, 4> growth;  // by how much the radii grow
};

Sides sides_of(const SideWidths& w, double factor) {
    const double top = w.top * factor, right = w.right * factor, bottom = w.bottom * factor,
                 left = w.left * factor;
    return {{left, top}, {right, bottom}, {{{left, top}, {right, top}, {right, bottom}, {left, bottom}}}};
}

std::array<double, 4> radii_of(const source::Rect& rect) {
    return {rect.corners.tl, rect.corners.tr, rect.corners.br, rect.corners.bl};
}

// Sharp corners stay sharp. The others grow by the widths of their two sides, so a radius of 10
// beside a left side of 4 and a top of 1 becomes 14 by 11. A side grows by at least as much as its
// radii, so they still fit.
RoundedRect outer_rect(const source::Rect& rect, const Sides& sides) {
    const Point half{rect.width / 2, rect.height / 2};
    RoundedRect outer{rect.center - half - sides.from, rect.center + half + sides.to, {}};
    for (size_t i = 0; i < 4; ++i)
        if (const double radius = radii_of(rect)[i]; radius > 0)
            outer.radii[i] = Point{radius, radius} + sides.growth[i];
    return outer;
}

std::optional<RoundedRect> inner_rect(const source::Rect& rect, const Sides& sides) {
    const Point half{rect.width / 2, rect.height / 2};
    RoundedRect inner{rect.center - half + sides.from, rect.center + half - sides.to, {}};
    const Point size = inner.to - inner.from;
    // If opposite widths meet, nothing is left inside, and the caller fills the whole larger
    // rectangle.
    if (!(size.x > least_size && size.y > least_size)) return std::nullopt;
    for (size_t i = 0; i < 4; ++i) {
        const double radius = radii_of(rect)[i];
        inner.radii[i] = {std::max(radius - sides.growth[i].x, 0.0),
                          std::max(radius - sides.growth[i].y, 0.0)};
    }
    const auto& [tl, tr, br, bl] = inner.radii;
    // Radii stop shrinking at 0, so a narrow hole may be left with radii that are too long for it.
    // If a side of 10 has radii of 30 in total, all radii are scaled to a third. The lower bound
    // avoids dividing by 0 at sharp corners.
    const auto fit = [](double side, double radii) { return side / std::max(radii, least_radius); };
    const double factor = std::min({1.0, fit(size.x, tl.x + tr.x), fit(size.x, bl.x + br.x),
                                    fit(size.y, tl.y + bl.y), fit(size.y, tr.y + br.y)});
    for (Point& r : inner.radii) r = r * factor;
    // This has to follow the scaling, which can make a radius too small as well.
    drop_flat_corners(inner.radii);
    return inner;
}

}  // namespace

Result<source::Rect, ShapeError> rect_source_for_sides(const PathSource* source) {
    const auto* rect = source ? std::get_if<source::Rect>(&source->geometry) : nullptr;
    if (!rect) return fail("면별 굵기는 연산 없는 사각형 원천 하나에만 쓴다");
    source::Rect fitted = *rect;
    fitted.corners = rect->smoothing == 0
                         ? fit_rect_corners(*rect)
                         : resolve_rect_corner_radii(rect->corners, rect->width, rect->height);
    return fitted;
}

Result<Path, ShapeError> side_border(const source::Rect& rect, const Affine& transform,
                                     const SideWidths& widths, StrokeAlign align, const Path& path,
                                     double tolerance) {
    // The smaller rectangle gets the rest of the width: half for Center, nothing for Outside and
    // all of it for Inside.
    const double outward = align == StrokeAlign::Center ? 0.5 : align == StrokeAlign::Outside ? 1 : 0;
    Path outer = build_rounded_rect_path(outer_rect(rect, sides_of(widths, outward)));
    outer.transform(transform);
    Path inner;
    if (const auto hole = inner_rect(rect, sides_of(widths, 1 - outward))) {
        inner = build_rounded_rect_path(*hole);
        inner.transform(transform);
    }
    if (rect.smoothing == 0 || align == StrokeAlign::Center) {
        // The reversed hole winds against the larger outline, so the two cancel out inside it
        // under the nonzero rule.
        outer.append(reverse_subpaths(inner));
        return outer;
    }
    // Where the border lies on the path itself, smoothed corners must follow the path's own curve.
    const Path region = TRY(simplify_path(path, FillRule::NonZero, tolerance));
    // Only one of the two rectangles is used here, since the other edge of the border is the path.
    // If there is no hole, `inner` is empty and the whole region remains.
    return align == StrokeAlign::Outside
               ? boolean_paths(outer, region, OverlayRule::Difference, FillRule::NonZero, tolerance)
               : boolean_paths(region, inner, OverlayRule::Difference, FillRule::NonZero, tolerance);
}

}  // namespace stage
