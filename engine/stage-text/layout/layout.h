// Lays text out as lines of positioned glyphs.
#pragma once

#include <cstdint>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "base/text/clusters.h"
#include "stage-text/source.h"

namespace stage {

// The style of a range of bytes.
struct LayoutStyleRun {
    std::vector<std::string> families;
    std::vector<std::pair<FontTag, float>> variations;
    std::vector<FontFeature> features;
    enum class LineHeight : uint8_t { Font, Ratio, Pixels } line_height_kind = LineHeight::Font;
    float line_height = 0;
    float size = 64;
    float weight = 400;
    float letter_spacing = 0;  // after each character
    bool italic = false;
    size_t start = 0, end = 0;
};

struct LayoutOptions {
    std::optional<float> wrap_width;
    std::optional<float> slant;  // degrees, if the font itself has no slanted style
    float indent = 0;
    bool hanging = false;      // indent all lines except the first, instead of only the first
    bool break_words = false;  // also between two letters, as in Chinese and Japanese
    bool allow_right_to_left = true;
    TextDirection direction = TextDirection::Auto;
    TextAlign align = TextAlign::Start;
};

// In pixels; y grows downwards from the top of the first line.
struct TextLine {
    size_t start = 0, end = 0;  // bytes
    float top = 0, bottom = 0;
    float content_top = 0, content_bottom = 0;  // without the extra space that the line height adds
    float baseline = 0;
    float x = 0;
    float advance = 0;  // without white space at the end
    float indent = 0;
};

struct TextGlyphRun {
    GlyphRun run;             // with the identity as transform
    bool has_colors = false;  // its font has glyphs with their own colours
};

// Some glyphs of a run.
struct GlyphRange {
    uint32_t run = 0, first = 0, count = 0;
};

// A character as users see it.
struct LayoutCluster {
    GlyphRange glyphs;
    size_t start = 0, end = 0;  // bytes
    Box box;                    // as high as its line; letter spacing is at the right
    uint32_t style = 0;         // index of its style run
    uint32_t line = 0;
    bool continues = false;  // shares the glyphs of the character before, as in a ligature
    bool missing = false;    // missing from all fonts
    uint8_t level = 0;       // for bidirectional text; odd: right to left
    bool may_start_line = false;

    bool right_to_left() const { return level & 1; }
};

struct TextLayout {
    std::vector<TextLine> lines;
    std::vector<TextGlyphRun> runs;
    std::vector<LayoutCluster> clusters;  // in the order of the text
    std::vector<uint32_t> missing;        // clusters
    float width = 0, height = 0;
    bool right_to_left = false;
};

// The style runs must cover the whole text. `clusters` may combine characters; if null, each character counts
// separately. With `per_character`, each character has its own glyphs and its own run.
Result<TextLayout, TextError> layout_text(const FontRegistry& fonts, std::string_view text,
                                          std::span<const LayoutStyleRun> runs, const LayoutOptions& options,
                                          const std::vector<TextCluster>* clusters, bool per_character);

// --- Text in a single style, without a box

struct TextLayoutRequest {
    std::vector<std::string> families;
    std::vector<std::pair<FontTag, float>> variations;
    std::vector<FontFeature> features;
    std::optional<float> wrap_width;
    float size = 64;
    float weight = 400;
    bool italic = false;
    LayoutStyleRun::LineHeight line_height_kind = LayoutStyleRun::LineHeight::Font;
    float line_height = 0;
    float letter_spacing = 0;
    TextAlign align = TextAlign::Start;
    TextDirection direction = TextDirection::Auto;
    bool allow_right_to_left = true;
};

// Makes a separate run for each character, so that they can be moved and coloured independently.
Result<TextLayout, TextError> layout_text_ranged(const FontRegistry& fonts, std::string_view text,
                                                 const TextLayoutRequest& request);
Result<TextLayout, TextError> layout_text_uniform(const FontRegistry& fonts, std::string_view text,
                                                  const TextLayoutRequest& request);

// The characters that are missing from all fonts, one after another.
std::string missing_characters(std::string_view text, const TextLayout& layout);

}  // namespace stage
