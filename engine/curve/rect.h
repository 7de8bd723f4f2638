#pragma once

#include "curve/path.h"

namespace stage {

// A closed path that begins at `from` and runs clockwise on the screen.
Path rect_path(Point from, Point to);

}  // namespace stage
