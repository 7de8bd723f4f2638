// Text boxes that break, space and place their lines as the figma rules say. The layout only shapes their
// paragraphs, each as one endless line.
#pragma once

#include "stage-text/frame/frame.h"

namespace stage {

Result<ComposedFrame, TextError> layout_figma_box(const FontRegistry& fonts, const TextSource& source,
                                                  const TextComposeContext& context, bool per_character);

// --- Its steps

// In pixels.
struct FigmaSpanMetrics {
    double size = 0, line_height = 0;
    double ascent = 0, descent = 0, cap_height = 0, x_height = 0;
};
std::vector<FigmaSpanMetrics> measure_spans(const TextSource& source, const TextComposeContext& context);

// Characters that share their glyphs; nearly always one.
struct BreakUnit {
    uint32_t first = 0, end = 0;  // clusters of the paragraph
    double left = 0;              // in the layout
    double width = 0;
    double spacing = 0;  // the part of the width that letter spacing adds at its end
    uint32_t span = 0;
    uint8_t level = 0;
    bool white_space = false;
    bool hard_break = false;
    bool may_start_line = false;
};

struct FigmaParagraph {
    ParagraphInput input;
    TextLayout layout;
    std::vector<BreakUnit> units;
    double start = 0;         // of its lines, list levels included
    double first_indent = 0;  // more on the first line
    uint32_t span = 0;        // of its first character
    bool ordered = false;
    std::string marker;  // of a list item
};

// Numbers the list items and finds where lines begin.
std::vector<FigmaParagraph> number_paragraphs(const TextSource& source, const TextComposeContext& context);
Result<void, TextError> shape_paragraph(const FontRegistry& fonts, const TextSource& source,
                                        const TextComposeContext& context, size_t index, bool per_character,
                                        FigmaParagraph& out);

struct BoxLine {
    uint32_t paragraph = 0;
    uint32_t first = 0, end = 0;  // units
    uint32_t counted_end = 0;     // without white space and breaks at its end
    double x = 0, width = 0;
    FigmaSpanMetrics metrics;  // the largest of its spans
    double top = 0, baseline = 0;
    bool ends_by_force = false;
    bool closes_paragraph = false;
    std::optional<TextMark> mark;  // for what was cut off
};

// Those of one paragraph. `width` is that of the box.
std::vector<BoxLine> break_lines(const FigmaParagraph& paragraph, const ParagraphStyle& style, double width);
void measure_box_line(const FigmaParagraph& paragraph, const std::vector<FigmaSpanMetrics>& spans,
                      BoxLine& line);

// Ends the last line with dots, and leaves out what they need the room of.
Result<void, TextError> truncate_line(const FontRegistry& fonts, const TextSource& source,
                                      const TextComposeContext& context, const FigmaParagraph& paragraph,
                                      const std::vector<FigmaSpanMetrics>& spans, double room, BoxLine& line);

}  // namespace stage
