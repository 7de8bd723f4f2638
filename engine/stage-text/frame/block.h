// Laid-out text as the rest of the composition sees it: characters and lines in the coordinates of their
// frame.
#pragma once

#include "stage-text/frame/context.h"
#include "stage-text/frame/span_style.h"

namespace stage {

struct CharPlacement {
    GlyphRange glyphs;  // of the runs of the block
    Point shift;        // of these glyphs
    Box box;            // as high as the line
    double baseline = 0;
    SpanMeasures style;
    uint32_t line = 0;
    bool right_to_left = false;
    bool placed = false;  // false: cut off, since the text box is full

    void move(double x, double y);
};

struct BlockLine {
    uint32_t first = 0, end = 0;  // characters
    double baseline = 0, top = 0, bottom = 0;
    double x = 0, width = 0;    // without white space at its end
    double left = 0, room = 0;  // where it may begin, and how wide it may be
    uint32_t paragraph = 0;
    double align = 0;  // 0 stands at the left, 1 at the right
    bool right_to_left = false;
};

struct TextBlockLayout {
    std::vector<TextGlyphRun> runs;
    std::vector<CharPlacement> placements;  // one for each character of the text
    std::vector<BlockLine> lines;
    std::vector<uint32_t> missing;  // characters that no font has
    double width = 0;
};

// Paragraphs one below the other. `per_character` as for `layout_text`; `scale` is that of all fonts.
Result<TextBlockLayout, TextError> layout_paragraph_blocks(const FontRegistry& fonts,
                                                           const TextSource& source,
                                                           const TextComposeContext& context,
                                                           bool per_character, double scale);

// --- For those who lay out paragraphs themselves

struct ParagraphInput {
    std::string text;
    std::vector<TextCluster> clusters;
    std::vector<LayoutStyleRun> runs;
    std::vector<SpanMeasures> measures;  // of the runs
};
ParagraphInput build_paragraph_layout_input(const TextSource& source, const TextComposeContext& context,
                                            const TextParagraph& paragraph, bool tabs_to_spaces,
                                            double scale);

const ParagraphStyle& paragraph_style(const TextSource& source, size_t paragraph);
void assign_line_char_ranges(TextBlockLayout& block);
void shift_block_layout(TextBlockLayout& block, double y);

}  // namespace stage
