/*
 * Builds a rectangle from two opposite corners, along x first; the Close supplies the fourth side.
 */
#include "curve/rect.h"

namespace stage {

Path rect_path(Point from, Point to) {
    Path path;
    path.move_to(from);
    path.line_to({to.x, from.y});
    path.line_to(to);
    path.line_to({from.x, to.y});
    path.close();
    return path;
}

}  // namespace stage
