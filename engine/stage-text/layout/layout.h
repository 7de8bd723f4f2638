// Text as lines of positioned glyphs.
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

// How a range of bytes is set.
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
    std::optional<float> slant;  // degrees of a slant that the font itself doesn't have
    float indent = 0;
    bool hanging = false;      // all lines but the first are indented, else only the first
    bool break_words = false;  // also between two letters, as in Chinese and Japanese
    bool allow_right_to_left = true;
    TextDirection direction = TextDirection::Auto;
    TextAlign align = TextAlign::Start;
};

// In pixels; y grows downwards from the top of the first line.
struct TextLine {
    size_t start = 0, end = 0;  // bytes
    float top = 0, bottom = 0;
    float content_top = 0, content_bottom = 0;  // without what the line height adds
    float baseline = 0;
    float x = 0;
    float advance = 0;  // without white space at its end
    float indent = 0;
};

struct TextGlyphRun {
    GlyphRun run;             // its transform is the identity
    bool has_colors = false;  // its font has glyphs in colours of their own
};

// A part of a glyph run.
struct GlyphRange {
    uint32_t run = 0, first = 0, count = 0;
};

// What users call a character.
struct LayoutCluster {
    GlyphRange glyphs;
    size_t start = 0, end = 0;  // bytes
    Box box;                    // as high as its line; letter spacing is at its right end
    uint32_t style = 0;         // of the style runs
    uint32_t line = 0;
    bool continues = false;  // its glyphs are those of the character before: a ligature
    bool missing = false;    // no font has it
    uint8_t level = 0;       // of bidirectional text; odd: right to left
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

// The style runs cover the text. `clusters` may join characters; none: those of the text. With
// `per_character` each character gets glyphs, and a run, of its own.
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

// One run for each character, so that characters can be moved and coloured by themselves.
Result<TextLayout, TextError> layout_text_ranged(const FontRegistry& fonts, std::string_view text,
                                                 const TextLayoutRequest& request);
Result<TextLayout, TextError> layout_text_uniform(const FontRegistry& fonts, std::string_view text,
                                                  const TextLayoutRequest& request);

// The characters that no font has, one after the other.
std::string missing_characters(std::string_view text, const TextLayout& layout);

}  // namespace stage
