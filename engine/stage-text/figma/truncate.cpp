/*
 * Shortens a line until an ellipsis fits behind it, then measures the line again and attaches the
 * mark. The mark is laid out first, since its visible width decides how many units can stay. Units
 * are taken from the start of the line, and the line's end, metrics and width are then rewritten
 * to match.
 */
#include <algorithm>
#include <cmath>

#include "curve/measure.h"
#include "stage-paint/glyphs.h"
#include "stage-text/figma/box.h"

namespace stage {
namespace {

// The visible width of the mark, as its last glyph may end before its advance does.
double ink_width(const MarkLayout& mark) {
    if (mark.runs.empty() || mark.runs.back().run.glyphs.empty()) return mark.width;
    const GlyphRun& run = mark.runs.back().run;
    const DrawGlyph& last = run.glyphs.back();
    const auto outline = glyph_outline_path(run, last.id);
    if (!outline) return mark.width;
    const Box box = bounding_box(*outline);
    // An outline without area or with an endless edge can't tell where the ink ends, so the
    // advance is used.
    const bool seen = box.width() > 0 && box.height() > 0 && std::isfinite(box.max.x);
    return seen ? box.max.x + last.x : mark.width;
}

}  // namespace

Result<void, TextError> truncate_line(const FontRegistry& fonts, const TextSource& source,
                                      const TextComposeContext& context, const FigmaParagraph& paragraph,
                                      const std::vector<FigmaSpanMetrics>& spans, double room,
                                      BoxLine& line) {
    const auto& units = paragraph.units;
    // The mark takes the style of the last unit before the cut, not of the last one kept.
    const uint32_t span = line.end > line.first ? units[line.end - 1].span : paragraph.span;
    MarkLayout mark = TRY(layout_ellipsis(fonts, source, context, span, 1));
    const double ink = ink_width(mark);

    double width = 0;
    uint32_t end = line.first;
    while (end < line.end && !units[end].hard_break) {
        // White space is kept or dropped together with what precedes it.
        uint32_t next = end + 1;
        double more = units[end].width;
        for (; next < line.end && units[next].white_space; ++next) more += units[next].width;
        // Fitting counts ink, not advance: with room 100, 92 of text and a mark of ink 8 and
        // advance 10 fit, though line.width becomes 102.
        if (room + 0.000001 < ink + width + more) break;
        width += more;
        end = next;
    }
    line.end = end;
    measure_box_line(paragraph, spans, line);
    // If no unit is kept, the mark alone decides the height of the line.
    if (end == line.first) line.metrics = spans[span];
    for (auto part : {&FigmaSpanMetrics::line_height, &FigmaSpanMetrics::ascent, &FigmaSpanMetrics::descent})
        line.metrics.*part = std::max(line.metrics.*part, spans[span].*part);
    line.counted_end = end;
    line.width = width + mark.width;
    line.ends_by_force = false;
    line.mark = TextMark{.runs = std::move(mark.runs), .width = mark.width, .span = span, .decorated = true};
    return {};
}

}  // namespace stage
