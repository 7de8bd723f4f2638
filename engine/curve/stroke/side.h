// Draws the sides of a line at some distance from it, both for strokes and for grown regions.
//
// Together with the line or with the other side, a side is the sum of small areas that all turn in the same
// direction: a strip for each edge and a wedge for each outer corner. So the winding number is never 0 within
// the stroke, whatever its corners and lengths are. The strips overlap on the inner side of a corner. If both
// neighbours are long enough, the side takes the short way there; otherwise it goes through the corner
// itself.
#pragma once

#include <vector>

#include "curve/path.h"

namespace stage {

inline Point left_of(Point direction) {
    return {-direction.y, direction.x};
}

struct Pen {
    double half = 0;  // half the width
    double miter_limit = 4;
    Join join = Join::Miter;
    double tolerance = 0;               // how far a corner may be off
    double step_cos = 0, step_sin = 1;  // how far one line of an arc may turn
};
// A pen whose arcs stay within the tolerance.
Pen make_pen(double half, double tolerance, Join join, double miter_limit);

struct Edge {
    Point from;
    Point direction;
    double length = 0;
    Point start_normal, end_normal;  // normals of the curve itself at its first and last line
    bool smooth = false;             // no corner at its start
};

// Appends the points of one side where two edges meet, in the direction of the edges. `side` is 1 for the
// left and -1 for the right.
void add_corner(const Pen& pen, const Edge& before, const Edge& after, double side, std::vector<Point>& out);

// Appends the points of an arc from centre + from to centre + to. `turn` is 1 to go from the x axis to the y
// axis and -1 for the opposite direction.
void add_arc(const Pen& pen, Point centre, Point from, Point to, double turn, std::vector<Point>& out);

}  // namespace stage
