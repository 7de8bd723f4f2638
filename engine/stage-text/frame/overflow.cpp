// The engine's own text box, and what happens to text that doesn't fit into it.
#include <algorithm>
#include <cmath>

#include "base/text/unicode.h"
#include "stage-text/frame/frame.h"
#include "stage-text/frame/justify.h"

namespace stage {
namespace {

// Scales about the origin, so lines that were centred or right-aligned in a box end up too far
// left until they are moved again.
void scale_block_layout(TextBlockLayout& block, double by) {
    for (TextGlyphRun& glyphs : block.runs) {
        glyphs.run.size *= float(by);
        glyphs.run.embolden *= float(by);
        for (DrawGlyph& glyph : glyphs.run.glyphs) glyph.x *= float(by), glyph.y *= float(by);
    }
    for (CharPlacement& placement : block.placements) {
        placement.shift = placement.shift * by;
        placement.box = {placement.box.min * by, placement.box.max * by};
        placement.baseline *= by;
        placement.style.size *= by;
        placement.style.shift *= by;
    }
    for (BlockLine& line : block.lines)
        for (double* part : {&line.baseline, &line.top, &line.bottom, &line.x, &line.width}) *part *= by;
}

// Takes over a laid out block and fits it into the box: first lines are cut or the text is shrunk,
// then the block is placed vertically. fill() moves the frame out, so call it once.
class TextBoxFiller {
  public:
    TextBoxFiller(const FontRegistry& fonts, const TextSource& source, const TextComposeContext& context,
                  TextBlockLayout block, double scale)
        : fonts_(fonts), source_(source), context_(context) {
        frame_.block = std::move(block);
        frame_.scale = scale;
    }

    Result<ComposedFrame, TextError> fill() {
        const bool fixed = source_.box == TextBox::Fixed;
        if (source_.overflow == TextOverflow::Hidden || source_.overflow == TextOverflow::Ellipsis)
            TRY(cut_lines());
        if (fixed && source_.overflow == TextOverflow::Fit) shrink();
        // Measured after cutting and shrinking, because both change the height that is to be
        // aligned.
        const TrimReference trim = frame_trim_reference(source_, context_, frame_.block);
        const double height = std::max(trim.bottom - trim.top, 0.0);
        const double free = fixed ? source_.height - height : 0;
        // An alignment value of 1 puts half of the free height above the text, 2 all of it.
        // Subtracting trim.top brings the trimmed top edge, not the top of the first line, to that
        // place.
        const double offset = free * double(source_.vertical_align) / 2 - trim.top;
        shift_block_layout(frame_.block, offset);
        // Marks are kept outside the block, so they have to follow it separately.
        for (TextMark& mark : frame_.marks) mark.shift.y += offset;
        frame_.width = frame_.block.width;
        frame_.height = fixed ? source_.height : height;
        if (fixed && source_.overflow == TextOverflow::Clip)
            frame_.clip = Box{{0, 0}, {frame_.width, frame_.height}};
        return std::move(frame_);
    }

  private:
    // The first line always shows.
    Result<void, TextError> cut_lines() {
        auto& lines = frame_.block.lines;
        const double top = frame_trim_reference(source_, context_, frame_.block).top;
        // The extra 0.01 keeps a line that fits exactly from being lost to rounding. Boxes that
        // aren't fixed have no bottom limit, which leaves max_lines as the only one.
        const double bottom = source_.box == TextBox::Fixed ? top + source_.height + 0.01 : INFINITY;
        size_t seen = 1;
        while (seen < lines.size() && (source_.max_lines == 0 || seen < source_.max_lines) &&
               (source_.trim_bottom ? lines[seen].baseline : lines[seen].bottom) <= bottom)
            ++seen;
        if (seen == lines.size()) return {};
        lines.resize(seen);
        hide_from(lines.back().end);
        return source_.overflow == TextOverflow::Ellipsis ? add_ellipsis() : Result<void, TextError>{};
    }

    // Gives the hidden characters an empty place at the end of the last line.
    void hide_from(uint32_t character) {
        // The placements stay in the list because they are indexed by character. The line's end is
        // extended over them so that move_line takes them along.
        BlockLine& line = frame_.block.lines.back();
        const double x = line.right_to_left ? line.x : line.x + line.width;
        for (uint32_t i = character; i < frame_.block.placements.size(); ++i) {
            CharPlacement& placement = frame_.block.placements[i];
            placement.glyphs = {};
            placement.box = {{x, line.top}, {x, line.bottom}};
            placement.baseline = line.baseline;
            placement.line = uint32_t(frame_.block.lines.size() - 1);
            placement.placed = false;
        }
        line.end = uint32_t(frame_.block.placements.size());
    }

    Result<void, TextError> add_ellipsis() {
        BlockLine& line = frame_.block.lines.back();
        auto& placements = frame_.block.placements;
        // cut_lines has already added the hidden characters to this line, so step back to the last
        // one that is placed; its span gives the mark its style.
        uint32_t end = line.end;
        while (end > line.first + 1 && !placements[end - 1].placed) --end;
        const uint32_t span = context_.cluster_spans[std::min(end, line.end) - 1];
        MarkLayout mark = TRY(layout_ellipsis(fonts_, source_, context_, span, frame_.scale));

        // In an Auto box the mark always fits, so just trailing white space is dropped for it.
        const double room = source_.box == TextBox::Auto ? INFINITY : line.room;
        const auto is_space = [&](uint32_t i) { return is_all_white_space(context_.cluster_text(i)); };
        double left = line.x, right = line.x;
        // Drops characters from the end until text and mark fit. With room for 100, text of 95 and
        // a mark of 10 are too wide; without a last character of 8 they take 97. The extent is
        // measured over all remaining characters, as the last one needn't be at the edge in mixed
        // directions.
        for (;; --end) {
            while (end > line.first && is_space(end - 1)) --end;
            if (end == line.first) break;
            left = INFINITY, right = -INFINITY;
            for (uint32_t i = line.first; i < end; ++i) {
                left = std::min(left, placements[i].box.min.x);
                right = std::max(right, placements[i].box.max.x);
            }
            if (right - left + mark.width <= room + 0.001) break;
        }
        // Nothing is left but the mark; forget the extent of the character tried last.
        if (end == line.first) left = right = line.x;

        line.width = right - left + mark.width;
        line.x = line.right_to_left ? left - mark.width : left;
        // Needs the new x and width, which put the hidden characters beyond the mark, and must
        // come before the line moves so that they move too.
        hide_from(end);
        const double old = line.x, free = room - line.width;
        if (std::isfinite(free)) move_line(frame_.block, line, line.left + line.align * free);
        TextMark& added = frame_.marks.emplace_back();
        // move_line doesn't know the mark, so the distance the line moved is added here.
        added.x = (line.right_to_left ? left - mark.width : right) + line.x - old;
        added.shift = {added.x, line.baseline};
        added.runs = std::move(mark.runs);
        added.width = mark.width;
        added.line = uint32_t(frame_.block.lines.size() - 1);
        added.span = span;
        // The last character kept, or the first of the line if none was.
        added.character = std::max(end, line.first + 1) - 1;
        added.decorated = true;
        return {};
    }

    // Scales the finished text down like a picture.
    void shrink() {
        const TrimReference trim = frame_trim_reference(source_, context_, frame_.block);
        double widest = 0;
        for (const BlockLine& line : frame_.block.lines) widest = std::max(widest, line.width);
        // A box of 200 by 100 with text of 250 by 160 gives the smaller of 0.8 and 0.625. The 1.0
        // prevents enlarging.
        const double factor =
            std::min({1.0, source_.width / widest, source_.height / (trim.bottom - trim.top)});
        if (!(factor > 0 && factor < 1)) return;
        scale_block_layout(frame_.block, factor);
        frame_.scale = factor;
        // Scaling by 0.625 frees 75 of a width of 200; a line with an align of 0.5 moves right by
        // 37.5 to be centred again.
        for (BlockLine& line : frame_.block.lines)
            move_line(frame_.block, line, line.x + line.align * source_.width * (1 - factor));
    }

    const FontRegistry& fonts_;
    const TextSource& source_;
    const TextComposeContext& context_;
    ComposedFrame frame_;
};

}  // namespace

Result<ComposedFrame, TextError> fill_text_box(const FontRegistry& fonts, const TextSource& source,
                                               const TextComposeContext& context, TextBlockLayout block,
                                               double scale) {
    return TextBoxFiller(fonts, source, context, std::move(block), scale).fill();
}

}  // namespace stage
