#pragma once

#include "curve/path.h"

namespace stage {

// Closed, clockwise on a screen from the first corner.
Path rect_path(Point from, Point to);

}  // namespace stage
