// The styled text of a layer at one moment, and the result of composing it.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <vector>

#include "base/result.h"
#include "curve/measure.h"
#include "stage-paint/draw_list.h"
#include "stage-text/animator.h"

namespace stage {

class FontRegistry;

struct TextError {
    enum class Kind : uint8_t { Font, Family, Invalid, Unsupported, Layout };
    Kind kind = Kind::Invalid;
    std::string text;
    bool operator==(const TextError&) const = default;
};
// The text that users see.
std::string fmt_text_error(const TextError& error);

// --- The text

struct FontFeature {
    FontTag tag = 0;
    uint16_t value = 0;
    bool operator==(const FontFeature&) const = default;
};

struct LineHeight {
    enum class Kind : uint8_t { Auto, Ratio, Pixels };
    Kind kind = Kind::Auto;
    double value = 0;  // relative to the font size, or in pixels
    bool operator==(const LineHeight&) const = default;
};

struct TextStroke {
    Rgba color;
    StrokeStyle style;
};

struct TextBackground {
    Rgba fill;
    std::optional<TextStroke> stroke;
    double radius = 0, padding = 0;
};

enum class TextCase : uint8_t { AsIs, Upper, Lower, SmallCaps };
enum class TextPosition : uint8_t { Normal, Superscript, Subscript };

// A piece of text in a single style.
struct TextSpan {
    std::string text;
    std::vector<std::string> families;  // in order of preference; all must be registered
    double size = 64;
    double weight = 400;
    bool italic = false;
    std::vector<AxisValue> axes;
    std::vector<FontFeature> features;
    std::vector<Rgba> fills = {Rgba{1, 1, 1, 1}};
    std::vector<TextStroke> strokes;
    double letter_spacing = 0;
    LineHeight line_height;
    double baseline_shift = 0;  // positive upwards
    double horizontal_scale = 1, vertical_scale = 1;
    TextPosition position = TextPosition::Normal;
    TextCase letter_case = TextCase::AsIs;
    bool underline = false, strikethrough = false;
    std::optional<TextBackground> background;
};

enum class TextAlign : uint8_t { Start, Center, End, Justify };
enum class TextList : uint8_t { None, Ordered, Unordered };

struct ParagraphStyle {
    TextAlign align = TextAlign::Start;
    TextAlign last_line_align = TextAlign::Start;  // for justified paragraphs
    double start_indent = 0, end_indent = 0, first_line_indent = 0;
    double space_before = 0, space_after = 0;
    double list_spacing = 0;  // replaces the space after paragraphs between list items
    uint8_t level = 0;        // 0 to 5
    TextList list = TextList::None;
    bool break_words = false;  // also break lines between two letters, as in Chinese and Japanese
    bool raised = false;       // raise lines by the space that their line height adds
};

enum class TextBox : uint8_t { Auto, AutoHeight, Fixed };
enum class TextOverflow : uint8_t { Visible, Hidden, Clip, Ellipsis, Fit, FitFontSize };
enum class TextVerticalAlign : uint8_t { Top, Middle, Bottom };
enum class TextTopTrim : uint8_t { None, CapHeight, XHeight };
enum class TextDirection : uint8_t { Auto, LeftToRight, RightToLeft };
// The centre around which characters turn: their own, or that of their word, their line or the whole text.
enum class TextAnchor : uint8_t { Character, Word, Line, Text };
enum class GlyphOrder : uint8_t { ByCharacter = 0, FillsFirst = 3 };  // all other values: by character

struct TextPathSpec {
    PathValue path;
    double first_margin = 0, last_margin = 0;
    double strength = 1;                  // at 0 the text stays straight
    double trim_start = 0, trim_end = 1;  // the part of the path to use
    double offset = 0;                    // relative to the length of that part
};

struct TextSource {
    std::vector<TextSpan> spans;
    std::vector<ParagraphStyle> paragraphs;  // the last one also applies to all further paragraphs
    std::vector<TextAnimator> animators;
    std::optional<TextPathSpec> path;

    TextBox box = TextBox::Auto;
    double width = 0, height = 0;  // of the box, if its kind has them
    bool wrap = true;
    TextOverflow overflow = TextOverflow::Visible;
    uint32_t max_lines = 0;         // 0: unlimited
    double smallest_font_size = 1;  // for FitFontSize
    TextVerticalAlign vertical_align = TextVerticalAlign::Top;
    TextTopTrim top_trim = TextTopTrim::None;
    bool trim_bottom = false;  // the block ends at the last baseline
    TextDirection direction = TextDirection::Auto;
    bool figma_rules = false;  // set by `text.layout_rules`
    bool vertical = false;

    TextAnchor anchor_group = TextAnchor::Character;
    Point anchor;  // from the group's middle, relative to its width and to the font size
    GlyphOrder glyph_order = GlyphOrder::ByCharacter;
    bool three_dimensional = false;
    double time = 0;  // seconds
};

// --- The result

struct ComposedText {
    DrawList backgrounds;  // and underlines, which are below the glyphs
    DrawList glyphs;
    DrawList foregrounds;     // lines through the text
    std::optional<Box> clip;  // the text box, if it hides what doesn't fit
    double width = 0, height = 0;
    double scale = 1;     // how much the text was shrunk to fit its box
    std::string missing;  // characters missing from all fonts, one after another
    GlyphOrder glyph_order = GlyphOrder::ByCharacter;
};

// The origin is the top left corner of the text box, and y grows downwards. Several texts may be composed at
// the same time.
Result<ComposedText, TextError> compose_text(const FontRegistry& fonts, const TextSource& source);

// In painting order, including the clip.
DrawList composed_text_to_draw_items(const ComposedText& text);

}  // namespace stage
