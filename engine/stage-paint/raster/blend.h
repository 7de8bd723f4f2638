// Draws a group over what is below it, using a blend mode.
#pragma once

#include "stage-paint/raster/fill.h"

namespace stage::raster {

void blend_canvas(const Canvas& source, const Canvas& canvas, PaintBlend mode);

}  // namespace stage::raster
