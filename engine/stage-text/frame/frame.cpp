/*
 * Chooses how a text gets its frame and, where its box asks for it, searches for the font scale
 * that fits. Text in a box is laid out as a block and passed on to fill_text_box or to the
 * separate Figma rules. Text on a path skips both and takes its size straight from the block.
 * Fitting repeats the whole layout for each scale it tries, since line breaks change with the font
 * size.
 */
#include "stage-text/frame/frame.h"

#include <algorithm>
#include <cmath>

#include "stage-text/figma/box.h"

namespace stage {
namespace {

constexpr double close_enough = 0.001;  // pixels

double line_end(const TextBlockLayout& block) {
    double end = 0;
    for (const BlockLine& line : block.lines) end = std::max(end, line.x + line.width);
    return end;
}

// Empty spans don't count. Without any text the result is infinite, which brings the lower limit
// of the scale down to one step.
double smallest_span(const TextSource& source) {
    double size = INFINITY;
    for (const TextSpan& span : source.spans)
        if (!span.text.empty()) size = std::min(size, span.size);
    return size;
}

// Finds the largest font scale, in thousandths, at which the text fits its box.
Result<ComposedFrame, TextError> fit_font_size(const FontRegistry& fonts, const TextSource& source,
                                               const TextComposeContext& context, bool has_animators) {
    const auto lay_out = [&](double scale) {
        return layout_paragraph_blocks(fonts, source, context, has_animators, scale);
    };
    const auto fits = [&](const TextBlockLayout& block) {
        // Measures the trimmed height, so space that trimming removes cannot make the font
        // smaller.
        const TrimReference trim = frame_trim_reference(source, context, block);
        return trim.bottom - trim.top <= source.height + close_enough &&
               line_end(block) <= source.width + close_enough;
    };
    constexpr double step = 0.001;
    TextBlockLayout best = TRY(lay_out(1));
    double scale = 1;
    // The smallest permitted scale in steps, set by the smallest span: a minimum of 12 for a span
    // of 16 gives 750. The tiny subtraction keeps a rounding error from turning this into 751.
    // From 1000 on there is no room to shrink.
    const int least =
        std::max(1, int(std::ceil(source.smallest_font_size / smallest_span(source) / step - 0.000001)));
    if (!fits(best) && least < 1000) {
        // Zero marks that nothing has fitted yet. The binary search takes it that text which fits
        // at one scale also fits at smaller ones, so after a success it only tries larger ones.
        scale = 0;
        for (int low = least, high = 999; low <= high;) {
            const int middle = low + (high - low) / 2;
            TextBlockLayout block = TRY(lay_out(middle * step));
            if (fits(block)) {
                best = std::move(block);
                scale = middle * step;
                low = middle + 1;
            } else {
                high = middle - 1;
            }
        }
        // Even the smallest scale is too large, so it is used anyway and fill_text_box receives a
        // block that overflows.
        if (scale == 0) best = TRY(lay_out(scale = least * step));
    }
    return fill_text_box(fonts, source, context, std::move(best), scale);
}

}  // namespace

TrimReference frame_trim_reference(const TextSource& source, const TextComposeContext& context,
                                   const TextBlockLayout& block) {
    if (block.lines.empty()) return {};
    const BlockLine &first = block.lines.front(), &last = block.lines.back();
    TrimReference trim{first.top, source.trim_bottom ? last.baseline : last.bottom};
    if (source.top_trim == TextTopTrim::None) return trim;
    const FontMetrics& face = *context.span_faces[context.cluster_spans[first.first]];
    // Typical proportions stand in for metrics that the font lacks. With a baseline at 20, a size
    // of 16 and a cap height of 0.7, the top is 20 - 11.2 = 8.8.
    const double height = source.top_trim == TextTopTrim::CapHeight ? face.cap_height.value_or(0.7)
                                                                    : face.x_height.value_or(0.5);
    trim.top = first.baseline - height * block.placements[first.first].style.size;
    return trim;
}

Result<ComposedFrame, TextError> compose_text_frame(const FontRegistry& fonts, const TextSource& source,
                                                    const TextComposeContext& context, bool has_animators) {
    // The order of these cases matters: the Figma rules take precedence over fitting the font
    // size, and a path rules out both.
    if (source.figma_rules && !source.path) return layout_figma_box(fonts, source, context, has_animators);
    if (!source.path && source.box == TextBox::Fixed && source.overflow == TextOverflow::FitFontSize)
        return fit_font_size(fonts, source, context, has_animators);
    TextBlockLayout block = TRY(layout_paragraph_blocks(fonts, source, context, has_animators, 1));
    if (!source.path) return fill_text_box(fonts, source, context, std::move(block), 1);
    ComposedFrame frame;
    frame.width = block.width;
    // Text on a path is one paragraph that doesn't wrap, so the first line gives the height.
    frame.height = block.lines.front().bottom;
    frame.block = std::move(block);
    return frame;
}

}  // namespace stage
