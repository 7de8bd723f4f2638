// Strokes of which only a small part can be seen.
#pragma once

#include "curve/path.h"
#include "stage-paint/raster/lines.h"

namespace stage::raster {

// The path with lines in place of all curves that lie farther than `reach` pixels from what is visible: a
// stroke as large as a planet would take millions of points otherwise.
Path near_part(PathView path, const Affine& to_pixels, const Box& visible, double reach);

}  // namespace stage::raster
