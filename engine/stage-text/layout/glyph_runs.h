// Parts of glyph runs.
#pragma once

#include "stage-text/layout/layout.h"

namespace stage {

// Some glyphs of a run, moved.
GlyphRun slice_glyph_run(const GlyphRun& run, uint32_t first, uint32_t count, Point by);

}  // namespace stage
