// The contents of a font registry.
#pragma once

#include "stage-text/fonts/shaping_font.h"
#include "stage-text/layout/shape_cache.h"

namespace stage {

struct FontRegistry::State {
    std::vector<FontFaceInfo> faces;
    std::vector<std::string> fallback_families;
    ShapingFonts fonts;
    ShapeCache shapes;
};

}  // namespace stage
