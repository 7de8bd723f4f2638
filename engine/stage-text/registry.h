// What a font registry holds.
#pragma once

#include "stage-text/shape_cache.h"
#include "stage-text/shaping_font.h"

namespace stage {

struct FontRegistry::State {
    std::vector<FontFaceInfo> faces;
    std::vector<std::string> fallback_families;
    ShapingFonts fonts;
    ShapeCache shapes;
};

}  // namespace stage
