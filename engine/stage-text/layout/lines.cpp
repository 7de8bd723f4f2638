/*
 * Turns shaped text into a TextLayout in three steps: cluster widths are scaled to pixels,
 * LineBreaker groups the clusters into lines, and LinePlacer gives lines and glyphs their
 * positions. Breaking works in the order of the text; only placing reorders a line for
 * right-to-left text. Both classes keep references to the same widths, so a line is placed with
 * the numbers it was broken with. LinePlacer measures all lines before it places any, because
 * alignment needs the width of the widest one.
 */
#include "stage-text/layout/lines.h"

#include <algorithm>

namespace stage {
namespace {

constexpr double slack = 0.001;  // text must fit into the width that was measured for it

struct LineRange {
    uint32_t begin = 0, end = 0;  // clusters
    bool closes = false;          // ends a paragraph or is a forced break
};

// --- Line breaks

class LineBreaker {
  public:
    // Keeps references only, so text, widths and options must outlive the breaker. It is good for
    // one call of lines(), which moves the result out.
    LineBreaker(const ShapedText& text, const std::vector<float>& widths, const LayoutOptions& options)
        : text_(text), widths_(widths), options_(options) {}

    // Adds clusters until one no longer fits, then ends the line at the best break seen so far.
    // White space never overflows, and the first cluster of a line always stays, so even a width
    // of 1 puts one letter on each line.
    std::vector<LineRange> lines() {
        const uint32_t count = uint32_t(text_.clusters.size());
        for (uint32_t i = 0; i < count; ++i) {
            const ShapedCluster& cluster = text_.clusters[i];
            // Must come before the cluster's width is added, since the break lies in front of it.
            if (i > begin_ && cluster.line_break == LineBreak::Forced) end_line(i, true);
            if (i > begin_) note_break(i);
            width_ += widths_[i];
            if (cluster.white_space || !options_.wrap_width || i == begin_ || width_ <= limit()) continue;
            // A line may begin with a ligature wider than the limit. Then there is no place to cut
            // yet, and the line grows until one comes. Each cut lies after begin_, so the loop
            // can't get stuck.
            if (const uint32_t end = best_end(i); end > begin_) {
                end_line(end, false);
                i = end - 1;  // measures again what moves to the next line
            }
        }
        // A line break at the very end opens one more, empty line: "a\n" has two lines. Empty text
        // gets a single empty line from the call below.
        if (count > 0 && text_.clusters.back().ends_line) end_line(count, true);
        end_line(count, true);
        return std::move(lines_);
    }

  private:
    double limit() const {
        // True for the first line without `hanging`, and for all others with it.
        // LinePlacer::measure uses the same rule; if they differed, lines would be broken for
        // another width than they get.
        const bool indented = lines_.empty() != options_.hanging;
        return *options_.wrap_width - (indented ? options_.indent : 0) + slack;
    }

    void note_break(uint32_t at) {
        const LineBreak kind = text_.clusters[at].line_break;
        // A line can't start in the middle of a ligature.
        if (text_.clusters[at].continues) return;
        if (kind == LineBreak::Allowed || (kind == LineBreak::Letters && options_.break_words)) {
            allowed_ = at;
        } else if (kind == LineBreak::Letters) {
            // Kept apart as a second choice, for words that don't fit on a line of their own.
            between_letters_ = at;
        }
    }

    // A word wider than the line is cut where its script allows it, or else anywhere.
    uint32_t best_end(uint32_t overflowing) const {
        // A position equal to begin_ means that none was found in this line. Korean characters 20
        // wide in a width of 50 show the order: in "한국어 글자" the third one overflows with no space
        // before it, so the cut goes between letters, after 40.
        if (allowed_ > begin_) return allowed_;
        if (between_letters_ > begin_) return between_letters_;
        while (overflowing > begin_ && text_.clusters[overflowing].continues) --overflowing;
        return overflowing;
    }

    void end_line(uint32_t end, bool closes) {
        lines_.push_back({begin_, end, closes});
        // Forgets the breaks of the finished line, including any that lie after `end`; the caller
        // goes over those clusters again.
        begin_ = allowed_ = between_letters_ = end;
        width_ = 0;
    }

    const ShapedText& text_;
    const std::vector<float>& widths_;
    const LayoutOptions& options_;
    std::vector<LineRange> lines_;
    uint32_t begin_ = 0, allowed_ = 0, between_letters_ = 0;
    double width_ = 0;
};

// --- Line heights

// Distances above and below the baseline.
struct LineHeights {
    float above = 0, below = 0, content_above = 0, content_below = 0;
    bool empty = true;

    // Takes in one more font of the line. For a size of 20, 16 above and 4 below the baseline and
    // a ratio of 1.5, the height is 30, the leading (30 - 20) / 2 = 5, and the result 21 above and
    // 9 below.
    void add(const ShapingFont& font, const LayoutStyleRun& run) {
        const float up = font.ascent * run.size, down = font.descent * run.size;
        float height = up + down + font.line_gap * run.size;
        if (run.line_height_kind == LayoutStyleRun::LineHeight::Ratio) height = run.line_height * run.size;
        if (run.line_height_kind == LayoutStyleRun::LineHeight::Pixels) height = run.line_height;
        // Negative if the given height is less than the font needs; lines then move closer
        // together and their contents may overlap.
        const float leading = (height - up - down) / 2;  // equal above and below
        above = empty ? up + leading : std::max(above, up + leading);
        // A small line height can make these negative, so the first font has to set them: a
        // maximum with the initial 0 would lose that.
        below = empty ? down + leading : std::max(below, down + leading);
        content_above = std::max(content_above, up);
        content_below = std::max(content_below, down);
        empty = false;
    }
};

// If a line height is given, it stays the same whichever fonts the line needs.
LineHeights measure_line(const ShapedText& text, std::span<const LayoutStyleRun> runs, LineRange line) {
    LineHeights heights;
    const auto add = [&](uint32_t style, const ShapingFont& font) {
        const bool own = runs[style].line_height_kind == LayoutStyleRun::LineHeight::Font;
        heights.add(own ? font : *text.first_fonts[style], runs[style]);
    };
    if (line.begin < line.end) {
        // All items that the line touches count, even if only a part of them or only white space
        // at its end is in it.
        const uint32_t last = text.clusters[line.end - 1].item;
        for (uint32_t i = text.clusters[line.begin].item; i <= last; ++i)
            add(text.items[i].style, *text.items[i].font);
    } else {
        // An empty line has no item of its own and takes the style of the text before it, or the
        // first style if there is none.
        const uint32_t style = line.begin > 0 ? text.items[text.clusters[line.begin - 1].item].style : 0;
        add(style, *text.first_fonts[style]);
    }
    return heights;
}

// --- Placing glyphs

// Neighbouring clusters of one item.
struct Piece {
    const ShapedItem* item;
    uint32_t begin, end;
};

class LinePlacer {
  public:
    LinePlacer(const ShapedText& text, std::span<const LayoutStyleRun> runs, const LayoutOptions& options,
               const std::vector<float>& widths)
        : text_(text), runs_(runs), options_(options), widths_(widths) {
        out_.right_to_left = text.right_to_left;
        // Sized in advance, because clusters are filled in by index and in visual order.
        out_.clusters.resize(text.clusters.size());
    }

    TextLayout place(const std::vector<LineRange>& lines) {
        for (const LineRange& line : lines) measure(line);
        // Without a wrap width, lines are aligned within the widest of them, which is known only
        // after all have been measured.
        const float room = options_.wrap_width.value_or(out_.width);
        for (size_t i = 0; i < lines.size(); ++i) place_line(lines[i], uint32_t(i), room);
        for (uint32_t i = 0; i < out_.clusters.size(); ++i)
            if (out_.clusters[i].missing) out_.missing.push_back(i);
        return std::move(out_);
    }

  private:
    // White space at the end of a line doesn't count.
    uint32_t content_end(LineRange line) const {
        while (line.end > line.begin && text_.clusters[line.end - 1].white_space) --line.end;
        return line.end;
    }

    size_t byte_at(uint32_t cluster) const {
        // The end of the last line is one past the last cluster, which has no start; the end of
        // the text stands in for it.
        if (cluster < text_.text_clusters.size()) return text_.text_clusters[cluster].start;
        return text_.text_clusters.empty() ? 0 : text_.text_clusters.back().end;
    }

    void measure(LineRange range) {
        TextLine line{.start = byte_at(range.begin), .end = byte_at(range.end)};
        const LineHeights heights = measure_line(text_, runs_, range);
        // Lines are stacked: each starts at the bottom of the one before.
        line.top = out_.height;
        line.baseline = line.top + heights.above;
        line.bottom = line.baseline + heights.below;
        line.content_top = line.baseline - heights.content_above;
        line.content_bottom = line.baseline + heights.content_below;
        line.indent = out_.lines.empty() != options_.hanging ? options_.indent : 0;
        for (uint32_t i = range.begin, end = content_end(range); i < end; ++i) line.advance += widths_[i];
        out_.height = line.bottom;
        out_.width = std::max(out_.width, line.indent + line.advance);
        out_.lines.push_back(line);
    }

    // Returns how much wider each space in the line gets.
    float justify(LineRange range, TextLine& line, float room) const {
        // The last line of a paragraph and lines before a forced break keep their normal spaces.
        if (options_.align != TextAlign::Justify || range.closes) return 0;
        const auto begin = text_.clusters.begin();
        const auto spaces = std::count_if(begin + range.begin, begin + content_end(range),
                                          [](const ShapedCluster& cluster) { return cluster.white_space; });
        const float free = room - line.indent - line.advance;
        // Without room to share out, or without a space to widen, the line stays as it is. NaN
        // ends up here too.
        if (spaces == 0 || !(free > 0)) return 0;
        // The line now fills the room, so the alignment in place_line finds nothing left to share.
        // In a room of 50, "aa bb" with an advance of 45 has 5 free, and its only space grows from
        // 5 to 10.
        line.advance += free;
        return free / float(spaces);
    }

    void place_line(LineRange range, uint32_t index, float room) {
        TextLine& line = out_.lines[index];
        const float gap = justify(range, line, room);
        const float free = room - line.indent - line.advance;
        // The part of the free room that goes to the left of the line: 0, 0.5 or 1. Right-to-left
        // text mirrors it, so its start is at the right edge.
        float share = options_.align == TextAlign::Center ? 0.5f : options_.align == TextAlign::End;
        if (text_.right_to_left) share = 1 - share;
        // The indent of right-to-left text is at the right. It has already been taken from `free`,
        // so nothing is added here.
        line.x = (text_.right_to_left ? 0 : line.indent) + share * free;

        pen_ = line.x;
        const uint32_t content = content_end(range);
        // White space at the end goes to the left of right-to-left text. Starting further left by
        // its width keeps the content itself at line.x.
        if (text_.right_to_left)
            for (uint32_t i = content; i < range.end; ++i) pen_ -= widths_[i];
        // Makes each line open runs of its own, even if the font continues.
        run_font_ = nullptr;
        for (const Piece& piece : ordered_pieces(range, content))
            for (uint32_t i = 0; i < piece.end - piece.begin; ++i) {
                // Pieces are already in visual order, but clusters within a right-to-left piece
                // still have to go from last to first.
                const uint32_t cluster = piece.item->level & 1 ? piece.end - 1 - i : piece.begin + i;
                // Must pick the same clusters that justify() counted, or the line would miss the
                // edge.
                const bool widens = cluster < content && text_.clusters[cluster].white_space;
                place_cluster(*piece.item, cluster, index, widths_[cluster] + (widens ? gap : 0));
            }
    }

    // Cuts the line into pieces of one item each and sorts them from left to right. In "a", two
    // Hebrew letters and "b", the levels are 0, 1 and 0: the pieces keep their places, and only
    // the Hebrew letters swap, in place_line.
    std::vector<Piece> ordered_pieces(LineRange range, uint32_t content) const {
        std::vector<Piece> pieces;
        std::vector<uint8_t> levels;
        const auto add = [&](uint32_t begin, uint32_t end, bool at_end) {
            for (uint32_t i = begin; i < end;) {
                const ShapedItem& item = text_.items[text_.clusters[i].item];
                const uint32_t stop = std::min(end, item.end);
                pieces.push_back({&item, i, stop});
                // White space at the end takes the direction of the whole text instead of its
                // item's, so that it lands at the outer end of the line and not between words.
                levels.push_back(at_end ? text_.right_to_left : item.level);
                i = stop;
            }
        };
        add(range.begin, content, false);
        add(content, range.end, true);
        std::vector<Piece> ordered;
        for (uint32_t i : visual_order(levels)) ordered.push_back(pieces[i]);
        return ordered;
    }

    void open_run(const ShapedItem& item) {
        // Neighbouring pieces with the same font and style share a run, even if they come from
        // different items.
        if (run_font_ == item.font.get() && run_style_ == item.style) return;
        run_font_ = item.font.get();
        run_style_ = item.style;
        TextGlyphRun& added = out_.runs.emplace_back();
        added.has_colors = item.font->has_colors;
        GlyphRun& run = added.run;
        run.coords = item.font->coords;
        run.font = item.font->face;
        run.size = runs_[item.style].size;
        // Grows with the size: 0.5 at a size of 24, 1 at 48.
        if (item.font->embolden) run.embolden = run.size / 48;
        if (item.font->slant) run.skew = options_.slant.value_or(14);
    }

    // Must be called in visual order, since it starts at pen_ and moves it on. The box includes
    // letter spacing and the extra room of a justified space.
    void place_cluster(const ShapedItem& item, uint32_t index, uint32_t line, float width) {
        const ShapedCluster& shaped = text_.clusters[index];
        LayoutCluster& cluster = out_.clusters[index];
        const TextLine& in = out_.lines[line];
        cluster.start = text_.text_clusters[index].start;
        cluster.end = text_.text_clusters[index].end;
        cluster.box.min = {pen_, in.top};
        cluster.box.max = {pen_ + width, in.bottom};
        cluster.style = item.style;
        cluster.line = line;
        cluster.continues = shaped.continues;
        cluster.missing = shaped.missing;
        cluster.level = item.level;
        cluster.may_start_line =
            shaped.line_break == LineBreak::Allowed || shaped.line_break == LineBreak::Letters;
        if (shaped.glyph_count > 0) {
            open_run(item);
            // Fetched after open_run, which may have added a run and so moved the others in
            // memory.
            GlyphRun& run = out_.runs.back().run;
            cluster.glyphs = {uint32_t(out_.runs.size() - 1), uint32_t(run.glyphs.size()),
                              shaped.glyph_count};
            double x = pen_;
            for (uint32_t i = shaped.glyph; i < shaped.glyph + shaped.glyph_count; ++i) {
                const ShapedGlyph& glyph = text_.glyphs[i];
                // Shaped positions are relative to the font size and become pixels only here,
                // which lets one shaped text serve several sizes.
                run.glyphs.push_back(
                    {glyph.id, float(x + glyph.x * run.size), in.baseline + glyph.y * run.size});
                x += glyph.advance * run.size;
            }
        }
        pen_ += width;
    }

    const ShapedText& text_;
    const std::span<const LayoutStyleRun> runs_;
    const LayoutOptions& options_;
    const std::vector<float>& widths_;
    TextLayout out_;
    double pen_ = 0;
    const ShapingFont* run_font_ = nullptr;  // the font of the run being filled
    uint32_t run_style_ = 0;
};

}  // namespace

TextLayout build_lines(const ShapedText& text, std::span<const LayoutStyleRun> runs,
                       const LayoutOptions& options) {
    std::vector<float> widths(text.clusters.size());
    for (size_t i = 0; i < widths.size(); ++i) {
        const ShapedCluster& cluster = text.clusters[i];
        const LayoutStyleRun& run = runs[text.items[cluster.item].style];
        // Clusters without glyphs stay at 0 and get no letter spacing either.
        if (cluster.glyph_count > 0) widths[i] = cluster.advance * run.size + run.letter_spacing;
    }
    const auto lines = LineBreaker(text, widths, options).lines();
    return LinePlacer(text, runs, options, widths).place(lines);
}

}  // namespace stage
