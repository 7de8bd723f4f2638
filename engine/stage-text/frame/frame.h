// Places text in its frame: in a box, by either set of rules, or along a path.
#pragma once

#include "stage-text/frame/block.h"

namespace stage {

// Drawn next to the characters: the number of a list item, or the dots that stand for omitted text.
struct TextMark {
    std::vector<TextGlyphRun> runs = {};
    Point shift = {};
    double x = 0, width = 0;
    uint32_t line = 0;
    uint32_t span = 0;       // provides its colours
    uint32_t character = 0;  // the mark fades with this character
    bool decorated = false;  // has the decoration of its span
};

struct ComposedFrame {
    TextBlockLayout block;
    std::vector<TextMark> marks;
    std::optional<Box> clip;
    double width = 0, height = 0;
    double scale = 1;
};

Result<ComposedFrame, TextError> compose_text_frame(const FontRegistry& fonts, const TextSource& source,
                                                    const TextComposeContext& context, bool has_animators);

// --- Steps of composing a frame

struct TrimReference {
    double top = 0, bottom = 0;
};
TrimReference frame_trim_reference(const TextSource& source, const TextComposeContext& context,
                                   const TextBlockLayout& block);

// Cuts and shrinks the block according to the source's overflow, and places it in the box. `scale` is that of
// its fonts.
Result<ComposedFrame, TextError> fill_text_box(const FontRegistry& fonts, const TextSource& source,
                                               const TextComposeContext& context, TextBlockLayout block,
                                               double scale);

// Moves a character from its place on a straight line to its place on the path.
struct PathPlace {
    Point shift;
    double angle = 0;  // radians
};
// For each character of a text that has a single line.
Result<std::vector<PathPlace>, TextError> place_on_path(const TextPathSpec& path,
                                                        const TextBlockLayout& block);

// --- Marks

struct MarkLayout {
    std::vector<TextGlyphRun> runs;  // on a baseline at 0
    double width = 0;
    bool missing = false;  // whether any characters are missing
};
// Sets the mark in the style of a span. `scale` is that of its font.
Result<MarkLayout, TextError> layout_truncation_mark(const FontRegistry& fonts, const TextSource& source,
                                                     const TextComposeContext& context, uint32_t span,
                                                     std::string_view text, double scale);
// Returns "…", or full stops if the font has no such character.
Result<MarkLayout, TextError> layout_ellipsis(const FontRegistry& fonts, const TextSource& source,
                                              const TextComposeContext& context, uint32_t span, double scale);

}  // namespace stage
