// Glyphs that bring their own colours.
#pragma once

#include <functional>

#include "stage-paint/fonts/face.h"

namespace stage {

struct ColorGlyph {
    DrawList items;                // one unit an em, the pen at the origin, y growing downwards
    bool uses_text_color = false;  // only right for that colour
};

// In em units, or the reason why there is none.
using OutlineSource = std::function<Result<Path, std::string>(uint32_t glyph)>;

bool has_color_glyph(const FaceInfo& face, uint32_t glyph);
// Its list holds no more than a few ten thousand items, whatever the font says.
Result<ColorGlyph, std::string> build_color_glyph(const FaceInfo& face, uint32_t glyph,
                                                  std::span<const int16_t> coords, Rgba text_color,
                                                  const OutlineSource& outline);

}  // namespace stage
