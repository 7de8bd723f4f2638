// Strokes of which only a small part is visible.
#pragma once

#include "curve/path.h"
#include "stage-paint/raster/lines.h"

namespace stage::raster {

// Returns the path with lines instead of all curves that are farther than `reach` pixels from the visible
// area. Otherwise a stroke the size of a planet would need millions of points.
Path near_part(PathView path, const Affine& to_pixels, const Box& visible, double reach);

}  // namespace stage::raster
