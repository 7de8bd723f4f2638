// Text as glyphs, before it has a size or lines: everything here is measured in font sizes. So a text that
// grows, spreads or wraps otherwise needn't be shaped again.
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

// Clusters in one font and direction. Glyphs stand as they are seen, from left to right.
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
    std::vector<SharedFont> first_fonts;  // of each style run: the one that sets the height of its lines
    bool right_to_left = false;
};

// What decides how a text is shaped, apart from the fonts.
struct ShapeRequest {
    std::string_view text;
    std::span<const LayoutStyleRun> runs;
    const std::vector<TextCluster>* clusters = nullptr;  // may join characters; none: those of the text
    TextDirection direction = TextDirection::Auto;
    bool allow_right_to_left = true;
    bool per_character = false;
};

// Refuses style runs and clusters that cut a character in two. Takes the text from the registry's memory if
// it was shaped before.
Result<std::shared_ptr<const ShapedText>, TextError> shape_text(const FontRegistry& fonts,
                                                                const ShapeRequest& request);

// How many texts were really shaped so far. For tests and measurements.
size_t shaped_text_count();

}  // namespace stage
