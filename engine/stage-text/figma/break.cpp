/*
 * Turns a shaped paragraph into units that can't be split, fills lines with them and measures each
 * line. shape_paragraph has to come first, since break_lines works on its units, and
 * measure_box_line then takes the unit range of one line. All three leave the letter spacing after
 * a line's last letter out of account, and let white space hang over the end.
 */
#include <algorithm>

#include "base/text/unicode.h"
#include "stage-text/figma/box.h"

namespace stage {
namespace {

constexpr float synthetic_slant = 12;  // degrees
constexpr double overrun = 0.5;        // pixels by which a line may be too long

// These end a line within a paragraph.
bool is_hard_break(std::string_view text) {
    return text == "\v" || text == "\f" || text == "\u0085" || text == "\u2028";
}

// White space that doesn't end a line.
bool is_blank(std::string_view text) {
    // Empty text counts as blank, since nothing in it speaks against that.
    for (size_t at = 0; at < text.size();) {
        const char32_t c = next_char(text, at);
        const bool ends_line = (c >= 0x0A && c <= 0x0D) || c == 0x85 || c == 0x2028 || c == 0x2029;
        if (!is_white_space(c) || ends_line) return false;
    }
    return true;
}

// Every cluster ends up in exactly one unit, in text order, so ranges of units are also ranges of
// characters.
class UnitBuilder {
  public:
    UnitBuilder(const TextComposeContext& context, uint32_t first, FigmaParagraph& paragraph)
        : context_(context), first_(first), paragraph_(paragraph) {}

    void build() {
        const auto& clusters = paragraph_.layout.clusters;
        for (uint32_t i = 0; i < clusters.size();) {
            BreakUnit unit{.first = i, .end = i + 1};
            while (unit.end < clusters.size() && clusters[unit.end].continues) ++unit.end;
            measure(unit);
            paragraph_.units.push_back(unit);
            i = unit.end;
        }
    }

  private:
    void measure(BreakUnit& unit) const {
        const auto& clusters = paragraph_.layout.clusters;
        const LayoutCluster& head = clusters[unit.first];
        const std::string_view text = context_.cluster_text(first_ + unit.first);
        unit.span = context_.cluster_spans[first_ + unit.first];
        unit.level = head.level;
        unit.may_start_line = head.may_start_line;
        unit.hard_break = unit.end == unit.first + 1 && is_hard_break(text);
        // One cluster that isn't blank is enough to clear this.
        unit.white_space = true;
        double right = head.box.max.x;
        unit.left = head.box.min.x;
        for (uint32_t i = unit.first; i < unit.end; ++i) {
            unit.white_space &= is_blank(context_.cluster_text(first_ + i));
            // Takes the extent of all clusters, since in right-to-left text the first one needn't
            // be the leftmost.
            unit.left = std::min(unit.left, clusters[i].box.min.x);
            right = std::max(right, clusters[i].box.max.x);
        }
        // Hard breaks keep a width and spacing of zero, so they never make a line too long.
        if (unit.hard_break) return;
        unit.spacing = paragraph_.input.runs[head.style].letter_spacing;
        unit.width = right - unit.left;
        // The spacing is taken off before multiplying and added once: a tab of width 6 with
        // spacing 1 becomes 4 * 5 + 1 = 21.
        if (text == "\t") unit.width = 4 * (unit.width - unit.spacing) + unit.spacing;
    }

    const TextComposeContext& context_;
    const uint32_t first_;  // the paragraph's first character
    FigmaParagraph& paragraph_;
};

}  // namespace

Result<void, TextError> shape_paragraph(const FontRegistry& fonts, const TextSource& source,
                                        const TextComposeContext& context, size_t index, bool per_character,
                                        FigmaParagraph& out) {
    const TextParagraph& paragraph = context.paragraphs[index];
    // Without units, break_lines still makes one empty line for the paragraph.
    if (paragraph.first == paragraph.end) return {};
    out.input = build_paragraph_layout_input(source, context, paragraph, true, 1);
    LayoutOptions options;
    options.slant = synthetic_slant;
    options.direction = source.direction;
    out.layout =
        TRY(layout_text(fonts, out.input.text, out.input.runs, options, &out.input.clusters, per_character));
    // Units address cluster i of the layout as cluster first + i of the text, so the layout has to
    // keep the clusters it was handed.
    UnitBuilder(context, paragraph.first, out).build();
    return {};
}

// Fills each line as far as possible before starting the next. The lines cover all units without
// gaps, and there is at least one line.
std::vector<BoxLine> break_lines(const FigmaParagraph& paragraph, const ParagraphStyle& style, double width) {
    const auto& units = paragraph.units;
    const uint32_t count = uint32_t(units.size());
    std::vector<BoxLine> lines;
    const auto add = [&](uint32_t first, uint32_t end) {
        BoxLine& line = lines.emplace_back();
        line.first = first;
        line.end = end;
        // The new line is already in the list here, so a size of 1 means the first line.
        line.x = paragraph.start + (lines.size() == 1 ? paragraph.first_indent : 0);
        line.ends_by_force = end > first && units[end - 1].hard_break;
    };
    for (uint32_t first = 0; first < count;) {
        const double indent = lines.empty() ? paragraph.first_indent : 0;
        const double limit = width - paragraph.start - style.end_indent - indent + overrun;
        double sum = 0;
        // An opportunity equal to first means that no later unit could start a line yet.
        uint32_t end = first, opportunity = first;
        for (; end < count; ++end) {
            const BreakUnit& unit = units[end];
            sum += unit.width;
            // Comes before the width check, so the unit that is too much can itself begin the next
            // line.
            if (end > first && unit.may_start_line) opportunity = end;
            if (unit.hard_break) {
                ++end;
                break;
            }
            // The first unit is taken however wide it is, or the loop would never end. For "aa bb
            // cc" in 45, the first c brings the sum to 60, over the limit of 45.5, and the line
            // ends before it.
            if (end > first && !unit.white_space && sum - unit.spacing > limit) {
                // Goes back to the start of the last word. A word that fills the line alone is
                // split right here.
                if (opportunity > first) end = opportunity;
                break;
            }
        }
        add(first, end);
        first = end;
    }
    // Text after a hard break at the end would go on a new line, so that line exists even while it
    // is empty.
    if (count == 0 || units.back().hard_break) add(count, count);
    lines.back().closes_paragraph = true;
    return lines;
}

void measure_box_line(const FigmaParagraph& paragraph, const std::vector<FigmaSpanMetrics>& spans,
                      BoxLine& line) {
    // An empty line has no units to measure and takes its height from the paragraph's span.
    line.metrics = line.first < line.end ? FigmaSpanMetrics{} : spans[paragraph.span];
    for (uint32_t i = line.first; i < line.end; ++i) {
        const FigmaSpanMetrics& span = spans[paragraph.units[i].span];
        for (auto part :
             {&FigmaSpanMetrics::line_height, &FigmaSpanMetrics::ascent, &FigmaSpanMetrics::descent,
              &FigmaSpanMetrics::cap_height, &FigmaSpanMetrics::x_height})
            line.metrics.*part = std::max(line.metrics.*part, span.*part);
    }
    line.counted_end = line.end;
    // A line of nothing but white space ends up with no counted units and a width of zero.
    while (line.counted_end > line.first && (paragraph.units[line.counted_end - 1].white_space ||
                                             paragraph.units[line.counted_end - 1].hard_break))
        --line.counted_end;
    line.width = 0;
    for (uint32_t i = line.first; i < line.counted_end; ++i) line.width += paragraph.units[i].width;
    if (line.counted_end > line.first) line.width -= paragraph.units[line.counted_end - 1].spacing;
}

}  // namespace stage
