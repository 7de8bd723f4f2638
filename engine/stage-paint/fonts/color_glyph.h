// Glyphs with colours of their own.
#pragma once

#include <functional>

#include "stage-paint/fonts/face.h"

namespace stage {

struct ColorGlyph {
    DrawList items;                // one unit is an em, the pen is at the origin, and y points down
    bool uses_text_color = false;  // if true, the items are only right for that colour
};

// Returns the outline in em units, or the reason why there is none.
using OutlineSource = std::function<Result<Path, std::string>(uint32_t glyph)>;

bool has_color_glyph(const FaceInfo& face, uint32_t glyph);
// Whatever the font says, the list has at most a few tens of thousands of items.
Result<ColorGlyph, std::string> build_color_glyph(const FaceInfo& face, uint32_t glyph,
                                                  std::span<const int16_t> coords, Rgba text_color,
                                                  const OutlineSource& outline);

}  // namespace stage
