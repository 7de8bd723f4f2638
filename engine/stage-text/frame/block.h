// Text that has been laid out: characters and lines in the coordinates of their frame.
#pragma once

#include "stage-text/frame/context.h"
#include "stage-text/frame/span_style.h"

namespace stage {

struct CharPlacement {
    GlyphRange glyphs;  // in the runs of the block
    Point shift;        // for these glyphs
    Box box;            // as high as the line
    double baseline = 0;
    SpanMeasures style;
    uint32_t line = 0;
    bool right_to_left = false;
    bool placed = false;  // false if it was cut off because the text box is full

    void move(double x, double y);
};

struct BlockLine {
    uint32_t first = 0, end = 0;  // characters
    double baseline = 0, top = 0, bottom = 0;
    double x = 0, width = 0;    // without white space at the end
    double left = 0, room = 0;  // where it may begin, and how wide it may be
    uint32_t paragraph = 0;
    double align = 0;  // 0 is left, 1 is right
    bool right_to_left = false;
};

struct TextBlockLayout {
    std::vector<TextGlyphRun> runs;
    std::vector<CharPlacement> placements;  // one for each character of the text
    std::vector<BlockLine> lines;
    std::vector<uint32_t> missing;  // characters missing from all fonts
    double width = 0;
};

// Places paragraphs below each other. `per_character` works as in `layout_text`; `scale` applies to all
// fonts.
Result<TextBlockLayout, TextError> layout_paragraph_blocks(const FontRegistry& fonts,
                                                           const TextSource& source,
                                                           const TextComposeContext& context,
                                                           bool per_character, double scale);

// --- For code that lays out paragraphs itself

struct ParagraphInput {
    std::string text;
    std::vector<TextCluster> clusters;
    std::vector<LayoutStyleRun> runs;
    std::vector<SpanMeasures> measures;  // one for each run
};
ParagraphInput build_paragraph_layout_input(const TextSource& source, const TextComposeContext& context,
                                            const TextParagraph& paragraph, bool tabs_to_spaces,
                                            double scale);

const ParagraphStyle& paragraph_style(const TextSource& source, size_t paragraph);
void assign_line_char_ranges(TextBlockLayout& block);
void shift_block_layout(TextBlockLayout& block, double y);

}  // namespace stage
