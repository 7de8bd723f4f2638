// Markers at the ends of a stroke: arrows, triangles, circles and diamonds.
#pragma once

#include "curve/flatten.h"
#include "stage-shape/tree.h"

namespace stage {

struct StrokeMarker {
    Point at;         // the end of the path
    Point direction;  // out of the path, with length 1
    StrokeCap kind;
};

inline bool is_marker(StrokeCap cap) {
    return cap >= StrokeCap::ArrowLines;
}
// How far before the end the line stops, as a multiple of its width.
double marker_reach(StrokeCap cap);

void append_marker(const StrokeMarker& marker, double width, double tolerance, Polylines& outline);

// Appends a closed polygon, reversed if necessary so that it turns like the outlines of strokes.
void append_oriented_polygon(Polylines& outline, std::span<const Point> polygon);

}  // namespace stage
