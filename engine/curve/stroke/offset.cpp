#include "curve/stroke/offset.h"

#include <algorithm>

#include "curve/stroke/side.h"

namespace stage {

namespace {

// Adds one side of the contour. Only the overlay turns it into a region: its winding number counts the
// contour itself plus (or, on the inside, minus) everything within the distance.
void add_side(std::span<const Point> contour, const Pen& pen, double side, std::vector<Edge>& edges,
              std::vector<Point>& out) {
    edges.clear();
    for (size_t i = 0; i < contour.size(); ++i) {
        const Point from = contour[i], way = contour[(i + 1) % contour.size()] - from;
        const double l = length(way);
        if (!(l > 0)) continue;
        const Point normal = left_of(way * (1 / l));
        edges.push_back({from, way * (1 / l), l, normal, normal, false});
    }
    for (size_t i = 0; i < edges.size(); ++i)
        add_corner(pen, edges[i], edges[(i + 1) % edges.size()], side, out);
}

}  // namespace

Polylines offset_contours(const Polylines& region, double distance, const OffsetStyle& style) {
    if (distance == 0) return region;
    Pen pen{std::abs(distance),         std::max(style.miter_limit, 1.0), style.join, 0,
            std::cos(style.round_step), std::sin(style.round_step)};
    Polylines sides;
    std::vector<Edge> edges;
    for (size_t i = 0; i < region.size(); ++i) {
        // The filled area lies to the left of its contours.
        add_side(region[i], pen, distance > 0 ? -1 : 1, edges, sides.points);
        sides.end_line(true);
    }
    return overlay_contours(sides, FillRule::Positive);
}

}  // namespace stage
