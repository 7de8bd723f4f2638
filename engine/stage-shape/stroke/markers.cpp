/*
 * Turns the end of a stroked path into closed outlines, added to the polylines passed in.
 * append_marker scales the marker's direction by the stroke's width and builds the shape for the
 * cap from the result. Filled shapes end in append_oriented_polygon, while the open arrow is
 * stroked as a path of its own. marker_reach has to match these shapes, since it says where the
 * line stops beneath them.
 */
#include "stage-shape/stroke/markers.h"

#include <numbers>

#include "curve/measure.h"
#include "curve/stroke/side.h"
#include "curve/stroke/stroker.h"

namespace stage {

namespace {

// All sizes are multiples of the stroke's width.
constexpr double marker_length = 5;
constexpr double half_height = 5 / std::numbers::sqrt3;  // makes the arrow an equilateral triangle
constexpr double circle_radius = 8.0 / 3;
constexpr double arm_length = 4.5;
// Half a width less than marker_length, so the line overlaps the base of the marker and leaves no
// gap.
constexpr double pointed_reach = 4.5;

void append_arrow_lines(const StrokeMarker& marker, double width, double tolerance, Polylines& outline) {
    const double arm = arm_length * width;
    Path lines;
    // Turning the direction by 135 degrees either way points both arms backwards, at a right angle
    // to each other.
    lines.move_to(marker.at + Affine::rotate(std::numbers::pi * 3 / 4).turn(marker.direction) * arm);
    lines.line_to(marker.at);
    lines.line_to(marker.at + Affine::rotate(-std::numbers::pi * 3 / 4).turn(marker.direction) * arm);
    stroke_path(lines, {.width = width, .join = Join::Round, .cap = Cap::Round}, {}, tolerance, outline);
}

void append_circle(Point centre, double radius, double tolerance, Polylines& outline) {
    const Pen pen = make_pen(radius, tolerance, Join::Round, 4);
    const Point side{radius, 0};
    std::vector<Point> polygon;
    // Two half turns in the same direction make the full circle.
    add_arc(pen, centre, side, -side, 1, polygon);
    add_arc(pen, centre, -side, side, 1, polygon);
    append_oriented_polygon(outline, polygon);
}

}  // namespace

double marker_reach(StrokeCap cap) {
    return cap == StrokeCap::ArrowEquilateral || cap == StrokeCap::TriangleFilled ? pointed_reach : 0;
}

void append_marker(const StrokeMarker& marker, double width, double tolerance, Polylines& outline) {
    const Point tip = marker.at, along = marker.direction * width, across = left_of(along);
    const Point base = tip - along * marker_length, half = across * half_height;
    switch (marker.kind) {
        case StrokeCap::ArrowLines:
            return append_arrow_lines(marker, width, tolerance, outline);
        case StrokeCap::ArrowEquilateral:
            return append_oriented_polygon(outline, std::array{tip, base + half, base - half});
        case StrokeCap::TriangleFilled:
            // Widest at the end of the path, narrowing to exactly the line's width at the base.
            return append_oriented_polygon(
                outline, std::array{base + across * 0.5, tip + half, tip - half, base - across * 0.5});
        case StrokeCap::CircleFilled:
            return append_circle(tip, circle_radius * width, tolerance, outline);
        case StrokeCap::DiamondFilled: {
            const Point ahead = along * half_height;
            return append_oriented_polygon(outline,
                                           std::array{tip + ahead, tip + half, tip - ahead, tip - half});
        }
        default:
            return;
    }
}

void append_oriented_polygon(Polylines& outline, std::span<const Point> polygon) {
    // A negative area means the opposite turn. Under a nonzero winding rule, that would cancel out
    // where marker and line overlap.
    if (signed_area(polygon) < 0)
        outline.points.insert(outline.points.end(), polygon.rbegin(), polygon.rend());
    else
        outline.points.insert(outline.points.end(), polygon.begin(), polygon.end());
    outline.end_line(true);
}

}  // namespace stage
