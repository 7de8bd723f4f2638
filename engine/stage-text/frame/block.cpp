/*
 * Turns the paragraphs of a text source into one block, with a placement for each character and a
 * record for each line. Each paragraph is first laid out on its own, from a rewritten text with
 * its style runs. BlockBuilder then stacks the results from top to bottom, converting their
 * coordinates and run indices to those of the block, and finally aligns the lines. Paragraph
 * breaks are kept out of the layout and placed separately, so that character indices stay the same
 * as in the compose context.
 */
#include "stage-text/frame/block.h"

#include <algorithm>
#include <cmath>

#include "base/message.h"
#include "base/text/unicode.h"
#include "stage-text/check/ranges.h"
#include "stage-text/frame/justify.h"
#include "stage-text/frame/paragraphs.h"
#include "stage-text/layout/analysis.h"

namespace stage {

// Glyph shift, box and baseline have to move together, or drawing and measuring would disagree.
void CharPlacement::move(double x, double y) {
    const Point by{x, y};
    shift = shift + by;
    box = {box.min + by, box.max + by};
    baseline += y;
}

// Paragraphs beyond the end of the style list use its last style, and an empty list gives the
// defaults. With two styles, paragraph 5 gets style 1.
const ParagraphStyle& paragraph_style(const TextSource& source, size_t paragraph) {
    static const ParagraphStyle plain;
    return source.paragraphs.empty() ? plain
                                     : source.paragraphs[std::min(paragraph, source.paragraphs.size() - 1)];
}

// Derives the character range of each line from the line number in each placement, so those
// numbers must be set first.
void assign_line_char_ranges(TextBlockLayout& block) {
    for (BlockLine& line : block.lines) line.first = UINT32_MAX, line.end = 0;
    for (uint32_t i = 0; i < block.placements.size(); ++i) {
        BlockLine& line = block.lines[block.placements[i].line];
        line.first = std::min(line.first, i);
        line.end = i + 1;
    }
    // A line without characters still has end 0 here and gets an empty range where the previous
    // line ended. Three lines with five, no and three characters become 0 to 5, 5 to 5 and 5 to 8.
    uint32_t end = 0;
    for (BlockLine& line : block.lines) {
        if (line.end == 0) line.first = line.end = end;
        end = line.end;
    }
}

void shift_block_layout(TextBlockLayout& block, double y) {
    if (y == 0) return;
    for (BlockLine& line : block.lines) {
        line.baseline += y;
        line.top += y;
        line.bottom += y;
    }
    for (CharPlacement& placement : block.placements) placement.move(0, y);
}

// --- Paragraphs

ParagraphInput build_paragraph_layout_input(const TextSource& source, const TextComposeContext& context,
                                            const TextParagraph& paragraph, bool tabs_to_spaces,
                                            double scale) {
    ParagraphInput input;
    // No span has this index, so the first character opens a run.
    uint32_t run_span = UINT32_MAX;
    bool run_small = false;
    const auto open_run = [&](uint32_t span, bool small) {
        run_span = span;
        run_small = small;
        SpanStyleRun style = build_layout_style_run(source.spans[span], *context.span_faces[span],
                                                    context.span_small_caps[span], small, scale);
        // Runs are opened before their text is appended, so this is the offset of their first
        // byte. Runs and measures grow together, which lets a cluster's style index find its
        // measures later.
        style.run.start = input.text.size();
        input.runs.push_back(std::move(style.run));
        input.measures.push_back(style.measures);
    };
    input.clusters.reserve(paragraph.end - paragraph.first);
    for (uint32_t i = paragraph.first; i < paragraph.end; ++i) {
        const uint32_t span = context.cluster_spans[i];
        const TextCase letter_case = source.spans[span].letter_case;
        const std::string_view text = context.cluster_text(i);
        const size_t start = input.text.size();
        // Text on a path has just one line, so line ends within it turn into spaces.
        const bool is_space = (source.path && is_line_end(text)) || (tabs_to_spaces && text == "\t");
        CaseResult changed;
        if (!is_space && letter_case != TextCase::AsIs)
            changed = apply_text_case(text, letter_case, context.span_small_caps[span]);
        if (span != run_span || changed.small_capitals != run_small) open_run(span, changed.small_capitals);
        input.text += is_space ? " " : letter_case == TextCase::AsIs ? text : changed.text;
        // Changing the case may change the number of bytes, so the range is taken from the new
        // text. There is still exactly one cluster for each source character, which
        // place_characters relies on.
        input.clusters.push_back({start, input.text.size()});
        input.runs.back().end = input.text.size();
    }
    // An empty paragraph needs a run too, as its line takes its height from a style. Finding the
    // span requires at least one character in the whole text.
    if (input.runs.empty()) open_run(context.paragraph_span(paragraph), false);
    return input;
}

namespace {

// A paragraph that is laid out but not placed yet.
struct LaidParagraph {
    ParagraphInput input;
    TextLayout layout;
};

// Where the leftmost line begins. With a start indent of 20 and a first line indent of -15 this is
// 5, and the layout indents the other lines by 15. A positive first line indent doesn't count
// here, because the layout adds it to the first line.
double start_of_lines(const ParagraphStyle& style) {
    return style.start_indent + std::min(style.first_line_indent, 0.0);
}

Result<LaidParagraph, TextError> lay_out(const FontRegistry& fonts, const TextSource& source,
                                         const TextComposeContext& context, size_t index, bool per_character,
                                         double scale) {
    const ParagraphStyle& style = paragraph_style(source, index);
    LayoutOptions options;
    options.indent = float(std::abs(style.first_line_indent));
    options.hanging = style.first_line_indent < 0;
    options.break_words = style.break_words;
    options.direction = source.direction;
    // Other alignments are left to BlockBuilder::align, since they need the final block width,
    // which an automatic box only has once its lines are known.
    if (style.align == TextAlign::Justify) options.align = TextAlign::Justify;
    if (source.box != TextBox::Auto && !source.path && source.wrap) {
        // A width of 200 with lines starting at 5 and an end indent of 10 leaves 185.
        const double width = source.width - start_of_lines(style) - style.end_indent;
        // Written as a negation so that NaN fails too.
        if (!(width > 0)) {
            return invalid_text(
                fill("{}번 문단의 줄바꿈 폭(상자 폭에서 들여쓰기를 뺀 값)이 0 이하다", index));
        }
        options.wrap_width = float(width);
    }
    LaidParagraph out{build_paragraph_layout_input(source, context, context.paragraphs[index], false, scale),
                      {}};
    out.layout =
        TRY(layout_text(fonts, out.input.text, out.input.runs, options, &out.input.clusters, per_character));
    return out;
}

// Expects add for each paragraph in order of index, then finish once, which moves the block out.
class BlockBuilder {
  public:
    BlockBuilder(const TextSource& source, const TextComposeContext& context, double scale)
        : source_(source), context_(context), scale_(scale) {
        block_.placements.resize(context.clusters.size());
    }

    void add(size_t index, LaidParagraph& laid) {
        const ParagraphStyle& style = paragraph_style(source_, index);
        // Space is added only between paragraphs, never above the first or below the last. The two
        // amounts add up: 10 after and 5 before make a gap of 15.
        if (index > 0) y_ += style.space_before;
        const double x = laid.layout.right_to_left ? style.end_indent : start_of_lines(style);
        const uint32_t first_line = uint32_t(block_.lines.size());
        // The order matters: add_lines provides the lines and baseline shifts that
        // place_characters reads, and place_break looks at the finished placements. All three use
        // y_ as the top of this paragraph, so it advances only afterwards.
        add_lines(index, style, laid, x);
        place_characters(context_.paragraphs[index].first, first_line, laid, x);
        if (context_.paragraphs[index].has_break) place_break(context_.paragraphs[index], laid.layout);
        y_ += laid.layout.height;
        if (index + 1 < context_.paragraphs.size()) y_ += style.space_after;
    }

    TextBlockLayout finish() {
        assign_line_char_ranges(block_);
        // Must be known before aligning, because the room of each line is computed from it.
        block_.width = source_.box != TextBox::Auto ? source_.width : widest();
        for (size_t i = 0; i < block_.lines.size(); ++i) align(i);
        return std::move(block_);
    }

  private:
    // What else is needed to align a line.
    struct LineAlignInfo {
        double indent;
        bool closes;  // ends a paragraph or has a line separator
    };

    void add_lines(size_t index, const ParagraphStyle& style, const LaidParagraph& laid, double x) {
        const TextLayout& layout = laid.layout;
        const std::string_view text = laid.input.text;
        shifts_.clear();
        for (const TextLine& line : layout.lines) {
            // The part of the line height that its content doesn't need. If a line is 30 high and
            // its content 20, a raised style lifts the baseline by 10, while top and bottom stay.
            const double added_room = (line.bottom - line.top) - (line.content_bottom - line.content_top);
            shifts_.push_back(style.raised ? -added_room : 0);
            BlockLine& added = block_.lines.emplace_back();
            added.baseline = y_ + shifts_.back() + line.baseline;
            added.top = y_ + line.top;
            added.bottom = y_ + line.bottom;
            added.x = x + line.x;
            added.width = line.advance;
            added.paragraph = uint32_t(index);
            added.right_to_left = layout.right_to_left;
            // 1 for right-to-left text and 0 otherwise. Justified lines that don't close a
            // paragraph keep this value, since align returns early for them.
            added.align = layout.right_to_left;
            const bool closes = &line == &layout.lines.back() || text.substr(0, line.end).ends_with("\u2028");
            infos_.push_back({line.indent, closes});
        }
    }

    void place_characters(uint32_t first, uint32_t first_line, LaidParagraph& laid, double x) {
        // Taken before the runs are appended, as the clusters number their runs from the start of
        // their own paragraph.
        const uint32_t first_run = uint32_t(block_.runs.size());
        std::ranges::move(laid.layout.runs, std::back_inserter(block_.runs));
        for (const LayoutCluster& cluster : laid.layout.clusters) {
            // The position in the cluster list is the character's position in the paragraph.
            CharPlacement& placement =
                block_.placements[first + size_t(&cluster - laid.layout.clusters.data())];
            placement.style = laid.input.measures[cluster.style];
            placement.glyphs = cluster.glyphs;
            placement.glyphs.run += first_run;
            // Glyphs follow the raised baseline and the shift of their style, but the box below
            // uses y_ alone and so keeps to the line.
            placement.shift = {x, y_ + shifts_[cluster.line] - placement.style.shift};
            placement.box = {cluster.box.min + Point{x, y_}, cluster.box.max + Point{x, y_}};
            placement.line = first_line + cluster.line;
            placement.baseline = block_.lines[placement.line].baseline;
            placement.right_to_left = cluster.right_to_left();
            placement.placed = true;
        }
        for (uint32_t missing : laid.layout.missing) block_.missing.push_back(first + missing);
    }

    // The character that ends a paragraph goes to the end of its last line and has no width.
    void place_break(const TextParagraph& paragraph, const TextLayout& layout) {
        // The paragraph's lines were added just before, so its last line is the last of the block.
        const uint32_t index = uint32_t(block_.lines.size() - 1);
        const BlockLine& line = block_.lines[index];
        double x = layout.right_to_left ? INFINITY : -INFINITY;
        // Walks back from the break through the characters on the last line and takes their
        // outermost edge in the direction of the text.
        for (uint32_t i = paragraph.end; i > paragraph.first && block_.placements[i - 1].line == index; --i) {
            const Box& box = block_.placements[i - 1].box;
            x = layout.right_to_left ? std::min(x, box.min.x) : std::max(x, box.max.x);
        }
        // Nothing stands on that line, as in an empty paragraph.
        if (std::isinf(x)) x = line.x;
        const uint32_t span = context_.cluster_spans[paragraph.end];
        CharPlacement& placement = block_.placements[paragraph.end];
        placement.box = {{x, line.top}, {x, line.bottom}};
        placement.baseline = line.baseline;
        placement.style = build_layout_style_run(source_.spans[span], *context_.span_faces[span],
                                                 context_.span_small_caps[span], false, scale_)
                              .measures;
        placement.line = index;
        placement.right_to_left = layout.right_to_left;
        placement.placed = true;
    }

    // The width for an automatic box: the longest line including its indents. A line of 100 with a
    // start of 20, an extra indent of 10 and an end indent of 5 needs 135.
    double widest() const {
        double width = 0;
        for (size_t i = 0; i < block_.lines.size(); ++i) {
            const ParagraphStyle& style = paragraph_style(source_, block_.lines[i].paragraph);
            width = std::max(
                width, infos_[i].indent + start_of_lines(style) + style.end_indent + block_.lines[i].width);
        }
        return width;
    }

    void align(size_t index) {
        BlockLine& line = block_.lines[index];
        const ParagraphStyle& style = paragraph_style(source_, line.paragraph);
        const double start = start_of_lines(style) + infos_[index].indent;
        // Indents swap sides in right-to-left text, but the room between them is the same.
        line.left = line.right_to_left ? style.end_indent : start;
        line.room = block_.width - start - style.end_indent;
        TextAlign align = style.align;
        if (align == TextAlign::Justify) {
            // The layout has already stretched these lines to the wrap width.
            if (!infos_[index].closes) return;
            align = style.last_line_align;
        }
        if (align == TextAlign::Justify) return justify_line(context_, block_, line);
        // Relies on the numeric order of TextAlign: 0, 1 and 2 become 0, 0.5 and 1. Right-to-left
        // lines mirror this. At 0.5, a line of 120 in a room of 200 begins 40 after its left
        // limit.
        const double share = double(align) / 2;
        line.align = line.right_to_left ? 1 - share : share;
        move_line(block_, line, line.left + line.align * (line.room - line.width));
    }

    const TextSource& source_;
    const TextComposeContext& context_;
    const double scale_;
    TextBlockLayout block_;
    std::vector<LineAlignInfo> infos_;  // one for each line
    std::vector<double> shifts_;        // for the baselines of the current paragraph
    // The top of the next paragraph.
    double y_ = 0;
};

}  // namespace

Result<TextBlockLayout, TextError> layout_paragraph_blocks(const FontRegistry& fonts,
                                                           const TextSource& source,
                                                           const TextComposeContext& context,
                                                           bool per_character, double scale) {
    // Layout doesn't depend on the position of other paragraphs, so they are all laid out before
    // the first is placed. If several fail, the error of the earliest is returned.
    auto laid = map_paragraphs<LaidParagraph>(
        context, [&](size_t i) { return lay_out(fonts, source, context, i, per_character, scale); });
    BlockBuilder builder(source, context, scale);
    for (size_t i = 0; i < laid.size(); ++i) {
        if (!laid[i]) return fail(std::move(laid[i]).error());
        builder.add(i, *laid[i]);
    }
    return builder.finish();
}

}  // namespace stage
