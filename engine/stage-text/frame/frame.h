// Text in its frame: in a box, under either set of rules, or along a path.
#pragma once

#include "stage-text/frame/block.h"

namespace stage {

// Drawn beside the characters: the number of a list item, or the dots for what was cut off.
struct TextMark {
    std::vector<TextGlyphRun> runs = {};
    Point shift = {};
    double x = 0, width = 0;
    uint32_t line = 0;
    uint32_t span = 0;       // whose colours it has
    uint32_t character = 0;  // with which it fades
    bool decorated = false;  // as the span is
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

// --- Parts of it

struct TrimReference {
    double top = 0, bottom = 0;
};
TrimReference frame_trim_reference(const TextSource& source, const TextComposeContext& context,
                                   const TextBlockLayout& block);

// Cuts and shrinks the block as the source's overflow asks, and places it in the box. `scale` is that of its
// fonts.
Result<ComposedFrame, TextError> fill_text_box(const FontRegistry& fonts, const TextSource& source,
                                               const TextComposeContext& context, TextBlockLayout block,
                                               double scale);

// From a character's place on the straight line to that on the path.
struct PathPlace {
    Point shift;
    double angle = 0;  // radians
};
// Of each character of a text that stands in one line.
Result<std::vector<PathPlace>, TextError> place_on_path(const TextPathSpec& path,
                                                        const TextBlockLayout& block);

// --- Marks

struct MarkLayout {
    std::vector<TextGlyphRun> runs;  // on a baseline at 0
    double width = 0;
    bool missing = false;  // some of its characters
};
// In the style of a span. `scale` is that of its font.
Result<MarkLayout, TextError> layout_truncation_mark(const FontRegistry& fonts, const TextSource& source,
                                                     const TextComposeContext& context, uint32_t span,
                                                     std::string_view text, double scale);
// "…", or full stops where the font doesn't have it.
Result<MarkLayout, TextError> layout_ellipsis(const FontRegistry& fonts, const TextSource& source,
                                              const TextComposeContext& context, uint32_t span, double scale);

}  // namespace stage
