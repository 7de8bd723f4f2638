// The sides of a line at some distance from it: what strokes and grown regions have in common.
//
// A side is drawn so that, together with the line or with the other side, it is the sum of small areas that
// all turn the same way: one strip for each edge and one wedge for each outer corner. So whatever the corners
// and lengths are, the winding number is never 0 where the stroke lies. On the inner side of a corner the
// strips overlap; there the side takes the short way where both neighbours are long enough for it, and else
// runs over the corner itself.
#pragma once

#include <vector>

#include "curve/path.h"

namespace stage {

inline Point left_of(Point direction) {
    return {-direction.y, direction.x};
}

struct Pen {
    double half = 0;  // of the width
    double miter_limit = 4;
    Join join = Join::Miter;
    double tolerance = 0;               // how far a corner may be from where it belongs
    double step_cos = 0, step_sin = 1;  // the largest turn of one line of an arc
};
// A pen whose arcs keep to the tolerance.
Pen make_pen(double half, double tolerance, Join join, double miter_limit);

struct Edge {
    Point from;
    Point direction;
    double length = 0;
    Point start_normal, end_normal;  // where a curve's first or last line lies, those of the curve
    bool smooth = false;             // no corner at its start
};

// Appends one side's points where two edges meet, in their direction. `side` is 1 for the left side, -1 for
// the right one.
void add_corner(const Pen& pen, const Edge& before, const Edge& after, double side, std::vector<Point>& out);

// Appends the points of an arc from centre + from to centre + to. `turn` is 1 from the x axis to the y axis,
// -1 the other way.
void add_arc(const Pen& pen, Point centre, Point from, Point to, double turn, std::vector<Point>& out);

}  // namespace stage
