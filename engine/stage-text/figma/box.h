// Text boxes whose lines are broken, spaced and placed by the figma rules. The layout is only used to shape
// their paragraphs, each as a single endless line.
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

// Characters that share glyphs. Nearly always, there is just one.
struct BreakUnit {
    uint32_t first = 0, end = 0;  // clusters of the paragraph
    double left = 0;              // in the layout
    double width = 0;
    double spacing = 0;  // the letter spacing included in the width, which is at the end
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
    double start = 0;         // of its lines, including list levels
    double first_indent = 0;  // additional indent of the first line
    uint32_t span = 0;        // for its first character
    bool ordered = false;
    std::string marker;  // for a list item
};

// Numbers the list items, and finds out where lines begin.
std::vector<FigmaParagraph> number_paragraphs(const TextSource& source, const TextComposeContext& context);
Result<void, TextError> shape_paragraph(const FontRegistry& fonts, const TextSource& source,
                                        const TextComposeContext& context, size_t index, bool per_character,
                                        FigmaParagraph& out);

struct BoxLine {
    uint32_t paragraph = 0;
    uint32_t first = 0, end = 0;  // units
    uint32_t counted_end = 0;     // without white space and breaks at the end
    double x = 0, width = 0;
    FigmaSpanMetrics metrics;  // the largest among its spans
    double top = 0, baseline = 0;
    bool ends_by_force = false;
    bool closes_paragraph = false;
    std::optional<TextMark> mark;  // if text was cut off
};

// The lines of a paragraph. `width` is the width of the box.
std::vector<BoxLine> break_lines(const FigmaParagraph& paragraph, const ParagraphStyle& style, double width);
void measure_box_line(const FigmaParagraph& paragraph, const std::vector<FigmaSpanMetrics>& spans,
                      BoxLine& line);

// Ends the last line with dots, and removes as many characters as needed to make room for them.
Result<void, TextError> truncate_line(const FontRegistry& fonts, const TextSource& source,
                                      const TextComposeContext& context, const FigmaParagraph& paragraph,
                                      const std::vector<FigmaSpanMetrics>& spans, double room, BoxLine& line);

}  // namespace stage
