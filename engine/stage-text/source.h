// The styled text of one layer at one time, and what it looks like.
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
// The error as users read it.
std::string fmt_text_error(const TextError& error);

// --- What to set

struct FontFeature {
    FontTag tag = 0;
    uint16_t value = 0;
    bool operator==(const FontFeature&) const = default;
};

struct LineHeight {
    enum class Kind : uint8_t { Auto, Ratio, Pixels };
    Kind kind = Kind::Auto;
    double value = 0;  // of the font size, or in pixels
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

// A piece of the text in one style.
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
    double baseline_shift = 0;  // upwards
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
    TextAlign last_line_align = TextAlign::Start;  // of justified paragraphs
    double start_indent = 0, end_indent = 0, first_line_indent = 0;
    double space_before = 0, space_after = 0;
    double list_spacing = 0;  // between list items, in place of the space after
    uint8_t level = 0;        // 0 to 5
    TextList list = TextList::None;
    bool break_words = false;  // lines may also end between two letters, as in Chinese and Japanese
    bool raised = false;       // lines are lifted by the room that their height adds
};

enum class TextBox : uint8_t { Auto, AutoHeight, Fixed };
enum class TextOverflow : uint8_t { Visible, Hidden, Clip, Ellipsis, Fit, FitFontSize };
enum class TextVerticalAlign : uint8_t { Top, Middle, Bottom };
enum class TextTopTrim : uint8_t { None, CapHeight, XHeight };
enum class TextDirection : uint8_t { Auto, LeftToRight, RightToLeft };
// What characters turn around: themselves, their word, their line or the whole text.
enum class TextAnchor : uint8_t { Character, Word, Line, Text };
enum class GlyphOrder : uint8_t { ByCharacter = 0, FillsFirst = 3 };  // all other values: by character

struct TextPathSpec {
    PathValue path;
    double first_margin = 0, last_margin = 0;
    double strength = 1;                  // 0 leaves the text straight
    double trim_start = 0, trim_end = 1;  // the part of the path that is used
    double offset = 0;                    // in lengths of that part
};

struct TextSource {
    std::vector<TextSpan> spans;
    std::vector<ParagraphStyle> paragraphs;  // the last one also serves all further paragraphs
    std::vector<TextAnimator> animators;
    std::optional<TextPathSpec> path;

    TextBox box = TextBox::Auto;
    double width = 0, height = 0;  // of the box, as far as its kind has them
    bool wrap = true;
    TextOverflow overflow = TextOverflow::Visible;
    uint32_t max_lines = 0;         // 0: no limit
    double smallest_font_size = 1;  // for FitFontSize
    TextVerticalAlign vertical_align = TextVerticalAlign::Top;
    TextTopTrim top_trim = TextTopTrim::None;
    bool trim_bottom = false;  // the block ends at the last baseline
    TextDirection direction = TextDirection::Auto;
    bool figma_rules = false;  // of `text.layout_rules`
    bool vertical = false;

    TextAnchor anchor_group = TextAnchor::Character;
    Point anchor;  // from the group's middle, in its widths and in font sizes
    GlyphOrder glyph_order = GlyphOrder::ByCharacter;
    bool three_dimensional = false;
    double time = 0;  // seconds
};

// --- What it looks like

struct ComposedText {
    DrawList backgrounds;  // and underlines: below the glyphs
    DrawList glyphs;
    DrawList foregrounds;     // what strikes them through
    std::optional<Box> clip;  // of the text box, when it cuts off what doesn't fit
    double width = 0, height = 0;
    double scale = 1;     // by which the text was shrunk to fit its box
    std::string missing;  // the characters that no font has, one after the other
    GlyphOrder glyph_order = GlyphOrder::ByCharacter;
};

// The origin is the top left corner of the text box, y grows downwards. Several texts may be composed at
// once.
Result<ComposedText, TextError> compose_text(const FontRegistry& fonts, const TextSource& source);

// In painting order, the clip included.
DrawList composed_text_to_draw_items(const ComposedText& text);

}  // namespace stage
