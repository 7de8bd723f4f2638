#include "stage-paint/raster/fill.h"

#include <bit>
#include <cstdlib>

#define STAGE_SIMD_FILE "stage-paint/raster/fill_loops.h"
#include "stage-paint/raster/simd.h"

namespace stage::raster {

void fill_color(const Outline& outline, int32_t band, Cells& cells, const Canvas& canvas, Color color) {
    SIMD_CHOOSE(fill_color)(outline, band, cells, canvas, color);
}

}  // namespace stage::raster
