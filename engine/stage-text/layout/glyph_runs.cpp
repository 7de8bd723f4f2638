/*
 * Copies a range of glyphs into a new run with the same font settings, leaving the source
 * unchanged; the range must lie within the glyphs of the source.
 */
#include "stage-text/layout/glyph_runs.h"

namespace stage {

GlyphRun slice_glyph_run(const GlyphRun& run, uint32_t first, uint32_t count, Point by) {
    GlyphRun slice;
    slice.coords = run.coords;
    slice.font = run.font;
    slice.size = run.size;
    slice.embolden = run.embolden;
    slice.skew = run.skew;
    slice.glyphs.reserve(count);
    for (uint32_t i = first; i < first + count; ++i) {
        const DrawGlyph& glyph = run.glyphs[i];
        slice.glyphs.push_back({glyph.id, float(glyph.x + by.x), float(glyph.y + by.y)});
    }
    return slice;
}

}  // namespace stage
