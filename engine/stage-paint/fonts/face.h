// Checks a face before anything is drawn with it.
#pragma once

#include "stage-paint/draw_list.h"
#include "stage-paint/font_file.h"

namespace stage {

struct FaceInfo {
    uint32_t glyph_count = 0;
    uint16_t axis_count = 0;
    uint16_t units_per_em = 0;
    FontTable color_table, palette;  // COLR and CPAL; empty if there are no colours
    uint16_t palette_entries = 0;
};

// The tables in the result refer to the bytes of the font.
Result<FaceInfo, PaintError> check_face(const FontFace& face);

}  // namespace stage
