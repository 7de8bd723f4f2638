/*
 * Draws Normal groups with draw_canvas and sends the other modes to the SIMD loops, whose table
 * holds a null pointer for Normal.
 */
#include "stage-paint/raster/blend.h"

#include <bit>
#include <cmath>
#include <cstdlib>

#include "base/simd.h"

#define SIMD_FILE "stage-paint/raster/blend_loops.h"
#include "base/simd_sets.inc"

namespace stage::raster {

void blend_canvas(const Canvas& source, const Canvas& canvas, PaintBlend mode) {
    if (mode == PaintBlend::Normal) return draw_canvas(source, canvas, opaque);
    SIMD_CHOOSE(blend_canvas)(source, canvas, mode);
}

}  // namespace stage::raster
