// Bounding boxes, lengths, areas and nearest points of curves.
#pragma once

#include <limits>

#include "curve/segment.h"

namespace stage {

// Empty until a point is added.
struct Box {
    Point min{std::numeric_limits<double>::infinity(), std::numeric_limits<double>::infinity()};
    Point max{-std::numeric_limits<double>::infinity(), -std::numeric_limits<double>::infinity()};

    bool operator==(const Box&) const = default;
    bool empty() const { return !(min.x <= max.x && min.y <= max.y); }
    double width() const { return max.x - min.x; }
    double height() const { return max.y - min.y; }
    Point centre() const { return (min + max) * 0.5; }
    void add(Point p) {
        min = {p.x < min.x ? p.x : min.x, p.y < min.y ? p.y : min.y};
        max = {p.x > max.x ? p.x : max.x, p.y > max.y ? p.y : max.y};
    }
    void add(const Box& box) {
        add(box.min);
        add(box.max);
    }
};

// The exact box of the curve itself, not of its control points.
Box bounding_box(const PathSegment& segment);
// Covers all lines and curves. Moves that draw nothing are ignored, unless the path has nothing else.
Box bounding_box(PathView path);
// The box around the control points, which is quick to compute and never smaller.
Box control_box(PathView path);

// Exact for lines and quadratics, and to the given accuracy for cubics.
double arc_length(const PathSegment& segment, double accuracy);
// The length of all segments, including closing lines.
double arc_length(PathView path, double accuracy);

// A segment that is measured once, to find positions along it quickly.
class MeasuredSegment {
  public:
    MeasuredSegment(const PathSegment& segment, double accuracy);
    const PathSegment& segment() const { return segment_; }
    double length() const { return length_; }
    // The t from 0 to 1 at which the segment has this length.
    double parameter_at(double length) const;

  private:
    // Short enough that a single quadrature measures it or any part of it.
    struct Stretch {
        double t, length;  // at its end, counted from the start of the segment
    };
    void measure(double t0, double t1, double known, double accuracy, int depth);
    double speed(double t) const;
    double quick_length(double t0, double t1) const;

    PathSegment segment_;
    Point d0_, d1_, d2_;  // the derivative is (d2·t + d1)·t + d0
    double accuracy_, length_ = 0;
    std::vector<Stretch> stretches_;  // empty for a line
};

struct NearestPoint {
    double t = 0;
    double distance_squared = 0;
};
NearestPoint nearest_point(const PathSegment& segment, Point to);

// Open subpaths count as if closed. Positive if the path turns from the x axis to the y axis, which is
// clockwise on the screen.
double signed_area(PathView path);
double signed_area(std::span<const Point> polygon);

}  // namespace stage
