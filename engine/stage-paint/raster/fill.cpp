/*
 * Passes each fill on to the version of the loops in fill_loops.h that SIMD_CHOOSE picks, once
 * make_room has prepared the memory for 64-bit sums if the outline has very many lines.
 */
#include "stage-paint/raster/fill.h"

#include <bit>
#include <cmath>
#include <cstdlib>

#include "base/simd.h"

#define SIMD_FILE "stage-paint/raster/fill_loops.h"
#include "base/simd_sets.inc"

namespace stage::raster {

namespace {

// Sums of 64 bits need twice the bytes. Added bytes start at zero, and resizing to the same size
// changes nothing.
void make_room(const Outline& outline, Cells& cells) {
    if (may_turn_often(outline)) cells.long_memory.resize(2 * cells.memory.size());
}

}  // namespace

void fill_color(const Outline& outline, Cells& cells, const Canvas& canvas, Color color) {
    make_room(outline, cells);
    SIMD_CHOOSE(fill_color)(outline, cells, canvas, color);
}

void fill_paint(const Outline& outline, Cells& cells, const Canvas& canvas, const Paint& paint,
                uint16_t opacity) {
    make_room(outline, cells);
    SIMD_CHOOSE(fill_paint)(outline, cells, canvas, paint, opacity);
}

void draw_canvas(const Canvas& source, const Canvas& canvas, uint16_t opacity) {
    SIMD_CHOOSE(draw_canvas)(source, canvas, opacity);
}

}  // namespace stage::raster
