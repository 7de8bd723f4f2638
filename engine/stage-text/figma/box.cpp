/*
 * Lays out a text box by shaping its paragraphs as endless lines, breaking them to the box's width
 * and moving the shaped glyphs to where the lines put them. FigmaBox runs its steps in a fixed
 * order over shared members: paragraphs_ holds the shaped text, lines_ the broken lines, and
 * frame_ collects the result. Lines are cut before anything is measured or placed, so dropped
 * lines affect neither size nor alignment. Characters without a place on a remaining line get a
 * zero-width box at the end of one.
 */
#include "stage-text/figma/box.h"

#include <algorithm>
#include <cmath>

#include "stage-text/frame/paragraphs.h"
#include "stage-text/layout/analysis.h"

namespace stage {
namespace {

// Good for one compose call, which moves the glyph runs out of paragraphs_ and then gives frame_
// away. The arguments are held by reference and must outlive the object.
class FigmaBox {
  public:
    FigmaBox(const FontRegistry& fonts, const TextSource& source, const TextComposeContext& context)
        : fonts_(fonts), source_(source), context_(context), spans_(measure_spans(source, context)) {}

    // Each step reads what earlier ones left behind, so the order matters. The first error ends
    // the work, and the half-built frame is dropped with the object.
    Result<ComposedFrame, TextError> compose(bool per_character) {
        TRY(shape(per_character));
        find_lines();
        TRY(cut_lines());
        place_vertically();
        // The width of an Auto box comes from the lines that remain, so this follows cut_lines.
        // place_line needs it to know the room for alignment.
        frame_.width = frame_.block.width = content_width();
        // Clip keeps the lines that don't fit and leaves the cutting to this rectangle. Hidden and
        // Ellipsis drop lines instead.
        if (source_.box == TextBox::Fixed && source_.overflow == TextOverflow::Clip)
            frame_.clip = Box{{0, 0}, {frame_.width, source_.height}};
        // One entry for each cluster of the whole text, made up front because place_unit writes by
        // index and visits the clusters in visual order.
        frame_.block.placements.resize(context_.clusters.size());
        take_glyphs();
        for (uint32_t i = 0; i < lines_.size(); ++i) place_line(i);
        place_others();
        // place_line leaves the character ranges of the block's lines unset, while add_markers
        // reads where they begin. So this has to come between the two.
        assign_line_char_ranges(frame_.block);
        TRY(add_markers());
        return std::move(frame_);
    }

  private:
    bool drops_lines() const {
        return source_.overflow == TextOverflow::Hidden || source_.overflow == TextOverflow::Ellipsis;
    }
    // With infinite width, break_lines ends lines at hard breaks and paragraph ends alone.
    double wrap_width() const {
        return source_.box == TextBox::Auto || !source_.wrap ? INFINITY : source_.width;
    }
    const ParagraphStyle& style(const BoxLine& line) const {
        return paragraph_style(source_, line.paragraph);
    }

    // Each paragraph is moved out of paragraphs_, shaped and put back at its own index, so the
    // list markers and indents from number_paragraphs are kept. If several fail, the error of the
    // earliest is returned.
    Result<void, TextError> shape(bool per_character) {
        paragraphs_ = number_paragraphs(source_, context_);
        auto shaped =
            map_paragraphs<FigmaParagraph>(context_, [&](size_t i) -> Result<FigmaParagraph, TextError> {
                FigmaParagraph paragraph = std::move(paragraphs_[i]);
                TRY(shape_paragraph(fonts_, source_, context_, i, per_character, paragraph));
                return paragraph;
            });
        for (size_t i = 0; i < shaped.size(); ++i) paragraphs_[i] = TRY(std::move(shaped[i]));
        return {};
    }

    // Even an empty paragraph yields a line, so lines_ has at least one as long as there is a
    // paragraph. cut_lines and place_vertically read the first line without checking.
    void find_lines() {
        for (uint32_t i = 0; i < paragraphs_.size(); ++i)
            for (BoxLine& line : break_lines(paragraphs_[i], paragraph_style(source_, i), wrap_width())) {
                // break_lines doesn't know the paragraph's number, but style and gap_after look
                // everything up by it.
                line.paragraph = i;
                measure_box_line(paragraphs_[i], spans_, line);
                lines_.push_back(line);
            }
    }

    // The gap between a line and the next one, which may belong to another paragraph.
    double gap_after(const BoxLine& line) const {
        if (!line.closes_paragraph || line.paragraph + 1 >= paragraphs_.size()) return 0;
        const ParagraphStyle& own = style(line);
        const ParagraphStyle& next = paragraph_style(source_, line.paragraph + 1);
        const bool in_list = own.list != TextList::None && next.list != TextList::None;
        // The next paragraph's space_before is added in both cases. Between two list items,
        // list_spacing takes the place of space_after: with a list_spacing of 5 and no space
        // before, the gap is 5 whatever space_after says.
        return next.space_before + (in_list ? own.list_spacing : own.space_after);
    }

    // The first line always shows.
    Result<void, TextError> cut_lines() {
        if (!drops_lines()) return {};
        // The extra 0.01 keeps a line that fits exactly from being dropped by rounding. Boxes that
        // aren't Fixed have no limit in height, but max_lines still applies to them.
        const double limit = source_.box == TextBox::Fixed ? source_.height + 0.01 : INFINITY;
        // Zero means that the number of lines isn't limited.
        const size_t most = source_.max_lines > 0 ? source_.max_lines : SIZE_MAX;
        double height = lines_[0].metrics.line_height;
        size_t seen = 1;
        // Starts with the second line and stops at the first that would end below the limit. At a
        // height of 100 and max_lines of 2, three lines of 24 reach 48 and stop by count, so two
        // remain.
        for (; seen < lines_.size() && seen < most; ++seen) {
            height += gap_after(lines_[seen - 1]) + lines_[seen].metrics.line_height;
            if (height > limit) break;
        }
        // Nothing was cut, so there are no dots either.
        if (seen == lines_.size()) return {};
        lines_.resize(seen);
        if (source_.overflow != TextOverflow::Ellipsis) return {};
        BoxLine& last = lines_.back();
        // From the start of the line to the end indent. It is infinite if the box doesn't wrap.
        const double room = wrap_width() - last.x - style(last).end_indent;
        return truncate_line(fonts_, source_, context_, paragraphs_[last.paragraph], spans_, room, last);
    }

    // Stacks the lines from zero, then trims the ends and shifts everything at once. Trimming
    // needs the untrimmed positions of the first and last line.
    void place_vertically() {
        double y = 0;
        for (BoxLine& line : lines_) {
            const FigmaSpanMetrics& m = line.metrics;
            line.top = y;
            // Spare line height is split evenly above and below the glyphs, and the distance from
            // the line's top is rounded to whole pixels. y isn't rounded, so baselines can still
            // be fractional after a line of fractional height.
            line.baseline = y + std::floor(m.ascent + (m.line_height - m.ascent - m.descent) / 2 + 0.5);
            // After cutting, the last line may close a paragraph that others followed, and
            // gap_after would then add space below the text.
            y += m.line_height + (&line != &lines_.back() ? gap_after(line) : 0);
        }
        const BoxLine &first = lines_.front(), &last = lines_.back();
        double top = 0, bottom = 0;
        if (source_.top_trim != TextTopTrim::None) {
            const bool capitals = source_.top_trim == TextTopTrim::CapHeight;
            const double height = capitals ? first.metrics.cap_height : first.metrics.x_height;
            // Removes what lies above the capitals or the small letters: with the baseline at 18
            // and capitals 11.2 high, 6.8. It is never negative, so trimming can't add space.
            top = std::max(first.baseline - first.top - height, 0.0);
        }
        if (source_.trim_bottom) bottom = std::max(last.top + last.metrics.line_height - last.baseline, 0.0);
        const double height = std::max(y - top - bottom, 0.0);
        const bool fixed = source_.box == TextBox::Fixed;
        frame_.height = fixed ? source_.height : height;
        // Counts on the alignments being 0, 1 and 2 from top to bottom. For text higher than the
        // box the offset is negative, so middle and bottom alignment let it stick out at the top.
        const double offset = fixed ? (source_.height - height) * double(source_.vertical_align) / 2 : 0;
        for (BoxLine& line : lines_) {
            line.top += offset - top;
            line.baseline += offset - top;
        }
    }

    double content_width() const {
        if (source_.box != TextBox::Auto) return source_.width;
        double width = 0;
        for (const BoxLine& line : lines_) width = std::max(width, line.x + line.width);
        // Rounds up to whole pixels, but ignores tiny excess from adding up widths: 30.00005 gives
        // 30, while 20.5 gives 21.
        return std::max(std::ceil(width - 0.0001), 0.0);
    }

    // Joins the paragraphs' runs into one list. If the first paragraph has three runs, run 0 of
    // the second becomes run 3, and place_unit adds that offset from first_runs_. The clusters and
    // lines of the layouts stay, since placing still reads them.
    void take_glyphs() {
        for (size_t i = 0; i < paragraphs_.size(); ++i) {
            first_runs_.push_back(uint32_t(frame_.block.runs.size()));
            std::ranges::move(paragraphs_[i].layout.runs, std::back_inserter(frame_.block.runs));
            for (uint32_t missing : paragraphs_[i].layout.missing)
                frame_.block.missing.push_back(context_.paragraphs[i].first + missing);
        }
    }

    // Returns how much wider each space in a justified line gets.
    double justify(BoxLine& line, double room) const {
        // The last line of a paragraph, a line with a forced end and a line with dots keep their
        // natural spacing.
        if (style(line).align != TextAlign::Justify || line.closes_paragraph || line.ends_by_force ||
            line.mark)
            return 0;
        uint32_t spaces = 0;
        // White space at the end of the line hangs outside its width and takes no share.
        for (uint32_t i = line.first; i < line.counted_end; ++i)
            spaces += paragraphs_[line.paragraph].units[i].white_space;
        if (spaces == 0) return 0;
        // A line may be up to half a pixel too long, and its spaces are not squeezed then. With 40
        // of room, a width of 25 and one space, growth is 15.
        const double growth = std::max(0.0, (room - line.width) / spaces);
        // The caller aligns by this width and stores it, so it must include the growth.
        line.width += growth * spaces;
        return growth;
    }

    // Must be called in order of index, because the new block line is appended and then found
    // again by that index.
    void place_line(uint32_t index) {
        BoxLine& line = lines_[index];
        const ParagraphStyle& paragraph = style(line);
        const double room = frame_.width - line.x - paragraph.end_indent;
        const double growth = justify(line, room);
        // Start, center and end become 0, 0.5 and 1. Justified lines begin at the start, which
        // also covers those that justify leaves alone.
        const double align = paragraph.align == TextAlign::Justify ? 0 : double(paragraph.align) / 2;

        BlockLine& out = frame_.block.lines.emplace_back();
        out.baseline = line.baseline;
        out.top = line.top;
        out.bottom = line.top + line.metrics.line_height;
        out.x = line.x + align * (room - line.width);
        out.width = line.width;
        out.left = line.x;
        out.room = room;
        out.paragraph = line.paragraph;
        out.align = align;
        out.right_to_left = paragraphs_[line.paragraph].layout.right_to_left;

        double pen = place_units(line, index, growth);
        if (!line.mark) return;
        // In right-to-left text the dots go to the left edge, where place_units has left a gap for
        // them.
        if (out.right_to_left) pen = out.x;
        line.mark->shift = {pen, line.baseline};
        line.mark->x = pen;
        line.mark->line = index;
        const auto& units = paragraphs_[line.paragraph].units;
        // The dots belong to the last unit that the line kept, or to the paragraph's first
        // character if it kept none.
        line.mark->character = context_.paragraphs[line.paragraph].first +
                               (line.end > line.first ? units[line.end - 1].first : 0);
        frame_.marks.push_back(std::move(*line.mark));
    }

    // Returns where the last counted unit ends.
    double place_units(const BoxLine& line, uint32_t index, double growth) {
        const FigmaParagraph& paragraph = paragraphs_[line.paragraph];
        const uint8_t base = paragraph.layout.right_to_left;
        std::vector<uint8_t> levels;
        double pen = frame_.block.lines[index].x;
        // Leaves room for the dots on the left.
        if (base && line.mark) pen += line.mark->width;
        double content_end = pen;
        for (uint32_t i = line.first; i < line.end; ++i) {
            const bool counted = i < line.counted_end;
            // Trailing white space and breaks take the direction of the paragraph, which puts them
            // beyond the text in visual order, whatever their own level is.
            levels.push_back(counted ? paragraph.units[i].level : base);
            // In right-to-left text they come first on the left, so the pen starts further out and
            // the counted text still begins at the line's edge.
            if (!counted && base) pen -= paragraph.units[i].width;
        }
        // From left to right, so the pen only has to add up advances.
        for (uint32_t i : visual_order(levels)) {
            const BreakUnit& unit = paragraph.units[line.first + i];
            const bool last = line.first + i + 1 == line.counted_end;
            const bool grows = unit.white_space && line.first + i + 1 < line.counted_end;
            double advance = unit.width + (grows ? growth : 0);
            // Matches the width from measure_box_line, which leaves out the last letter spacing.
            // Before dots the spacing stays. At other levels, units may follow on the right and
            // need it.
            if (last && !line.mark && unit.level == 0) advance -= unit.spacing;
            place_unit(paragraph, unit, index, {pen, line.baseline}, advance);
            pen += advance;
            if (line.first + i < line.counted_end) content_end = pen;
        }
        return content_end;
    }

    // The paragraph has to be an element of paragraphs_, since its number is derived from its
    // address.
    void place_unit(const FigmaParagraph& paragraph, const BreakUnit& unit, uint32_t index, Point pen,
                    double advance) {
        const size_t number = size_t(&paragraph - paragraphs_.data());
        const BlockLine& line = frame_.block.lines[index];
        for (uint32_t i = unit.first; i < unit.end; ++i) {
            const LayoutCluster& cluster = paragraph.layout.clusters[i];
            CharPlacement& placement = frame_.block.placements[context_.paragraphs[number].first + i];
            placement.style = paragraph.input.measures[cluster.style];
            placement.glyphs = cluster.glyphs;
            placement.glyphs.run += first_runs_[number];
            const double from = paragraph.layout.lines[cluster.line].baseline;
            // Glyphs keep their positions from the endless line and are only shifted. A unit with
            // its left at 30 that goes to the start of a line at 0 moves by -30, and its clusters
            // all share that shift.
            placement.shift = {pen.x - unit.left, pen.y - from - placement.style.shift};
            placement.box = {{pen.x + cluster.box.min.x - unit.left, line.top},
                             {pen.x + cluster.box.max.x - unit.left, line.bottom}};
            // Fills the gap after a widened space or a tab. Where clusters share glyphs, their
            // boxes keep the sizes from the layout.
            if (i + 1 == unit.end && unit.end == unit.first + 1) placement.box.max.x = pen.x + advance;
            placement.baseline = line.baseline;
            placement.line = index;
            placement.right_to_left = unit.level & 1;
            placement.placed = true;
        }
    }

    // Places line breaks at the end of their paragraph, and cut-off text after everything else.
    void place_others() {
        auto& placements = frame_.block.placements;
        uint32_t line = 0;
        for (size_t p = 0; p < paragraphs_.size(); ++p) {
            const TextParagraph& paragraph = context_.paragraphs[p];
            while (line + 1 < lines_.size() && lines_[line + 1].paragraph <= p) ++line;
            // The break comes right after the paragraph's last character, so has_break extends the
            // range by one.
            for (uint32_t i = paragraph.first; i < paragraph.end + paragraph.has_break; ++i) {
                // By now the line is the last one of this paragraph, or the last of all that
                // remain if the paragraph lost its lines.
                if (placements[i].placed) continue;
                const BlockLine& at = frame_.block.lines[line];
                const double x = at.x + at.width;
                placements[i].box = {{x, at.top}, {x, at.bottom}};
                placements[i].baseline = at.baseline;
                placements[i].line = line;
                placements[i].style = span_measures(context_.cluster_spans[i]);
                // A paragraph's break counts as placed while the paragraph has a line left.
                // Cut-off characters only get a position.
                placements[i].placed = i == paragraph.end && lines_[line].paragraph == p;
            }
        }
    }

    // Empty paragraphs are never given an input, so there are no measures to look up and they are
    // built from the span.
    SpanMeasures span_measures(uint32_t span) const {
        return build_layout_style_run(source_.spans[span], *context_.span_faces[span],
                                      context_.span_small_caps[span], false, 1)
            .measures;
    }

    // Goes by the remaining lines, so list items that were cut off entirely get no marker.
    Result<void, TextError> add_markers() {
        for (uint32_t i = 0; i < lines_.size(); ++i) {
            const FigmaParagraph& paragraph = paragraphs_[lines_[i].paragraph];
            const bool first = i == 0 || lines_[i - 1].paragraph != lines_[i].paragraph;
            if (!first || paragraph.marker.empty()) continue;
            MarkLayout mark =
                TRY(layout_truncation_mark(fonts_, source_, context_, paragraph.span, paragraph.marker, 1));
            const double size = source_.spans[paragraph.span].size;
            // Numbers end a third of the font size before the text, so they line up on the right.
            // Bullets are centered 0.75 sizes before it: at size 20 and a start of 30, around 15.
            const double x = paragraph.ordered ? paragraph.start - size / 3 - mark.width
                                               : paragraph.start - 0.75 * size - mark.width / 2;
            frame_.marks.push_back({.runs = std::move(mark.runs),
                                    .shift = {x, lines_[i].baseline},
                                    .x = x,
                                    .width = mark.width,
                                    .line = i,
                                    .span = paragraph.span,
                                    .character = frame_.block.lines[i].first});
        }
        return {};
    }

    const FontRegistry& fonts_;
    const TextSource& source_;
    const TextComposeContext& context_;
    const std::vector<FigmaSpanMetrics> spans_;
    std::vector<FigmaParagraph> paragraphs_;
    // In text order, with the same indices as the lines of the block.
    std::vector<BoxLine> lines_;
    std::vector<uint32_t> first_runs_;  // index of each paragraph's first run within the block
    ComposedFrame frame_;
};

}  // namespace

Result<ComposedFrame, TextError> layout_figma_box(const FontRegistry& fonts, const TextSource& source,
                                                  const TextComposeContext& context, bool per_character) {
    return FigmaBox(fonts, source, context).compose(per_character);
}

}  // namespace stage
