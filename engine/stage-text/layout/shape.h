// Turns text into glyphs before it has a size or lines. Everything here is measured in font sizes, so a text
// needn't be shaped again if it grows, spreads out or wraps differently.
#pragma once

#include <memory>
#include <span>
#include <string_view>
#include <vector>

#include "base/result.h"
#include "stage-text/fonts/shaping_font.h"
#include "stage-text/layout/analysis.h"
#include "stage-text/layout/layout.h"

namespace stage {

struct ShapedGlyph {
    uint32_t id = 0;
    float advance = 0, x = 0, y = 0;  // y grows downwards
};

struct ShapedCluster {
    uint32_t item = 0;
    uint32_t glyph = 0, glyph_count = 0;
    float advance = 0;
    LineBreak line_break = LineBreak::None;  // before it
    bool continues = false;
    bool missing = false;
    bool white_space = false;
    bool ends_line = false;
};

// Clusters with the same font and direction. Glyphs are in visual order, from left to right.
struct ShapedItem {
    SharedFont font;
    uint32_t begin = 0, end = 0;  // clusters
    uint32_t style = 0;
    uint8_t level = 0;
};

struct ShapedText {
    std::vector<TextCluster> text_clusters;
    std::vector<ShapedCluster> clusters;
    std::vector<ShapedItem> items;
    std::vector<ShapedGlyph> glyphs;
    std::vector<SharedFont> first_fonts;  // for each style run: determines the height of its lines
    bool right_to_left = false;
};

// Everything that affects how a text is shaped, except for the fonts.
struct ShapeRequest {
    std::string_view text;
    std::span<const LayoutStyleRun> runs;
    const std::vector<TextCluster>* clusters = nullptr;  // may combine characters; null: none are combined
    TextDirection direction = TextDirection::Auto;
    bool allow_right_to_left = true;
    bool per_character = false;
};

// Fails if style runs or clusters divide a character. If the text was shaped before, the result comes from
// the registry's memory.
Result<std::shared_ptr<const ShapedText>, TextError> shape_text(const FontRegistry& fonts,
                                                                const ShapeRequest& request);

// How many texts have actually been shaped so far. For tests and measurements.
size_t shaped_text_count();

}  // namespace stage
