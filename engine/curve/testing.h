// Helpers for testing outlines.
#pragma once

#include "curve/flatten.h"

namespace stage::testing {

// An edge counts if exactly one of its ends lies above the point's height, so a corner at that
// very height is not counted twice. Rising edges with the point on their left add 1, falling ones
// with it on their right subtract 1.
inline int winding(std::span<const Point> polygon, Point at) {
    int turns = 0;
    for (size_t i = 0; i < polygon.size(); ++i) {
        const Point a = polygon[i], b = polygon[(i + 1) % polygon.size()];
        if ((a.y <= at.y) == (b.y <= at.y)) continue;
        const double side = cross(b - a, at - a);
        if (a.y <= at.y && side > 0) ++turns;
        if (a.y > at.y && side < 0) --turns;
    }
    return turns;
}

// How often the polygons go around the point.
inline int winding(const Polylines& polygons, Point at) {
    int turns = 0;
    for (size_t i = 0; i < polygons.size(); ++i) turns += winding(polygons[i], at);
    return turns;
}

inline int winding(PathView path, Point at) {
    Polylines lines;
    flatten_path(path, {}, 0.001, lines);
    return winding(lines, at);
}

}  // namespace stage::testing
