// Extracts parts of glyph runs.
#pragma once

#include "stage-text/layout/layout.h"

namespace stage {

// Returns some glyphs of a run, moved by a distance.
GlyphRun slice_glyph_run(const GlyphRun& run, uint32_t first, uint32_t count, Point by);

}  // namespace stage
