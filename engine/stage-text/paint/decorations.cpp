// Draws lines under and through text. Each character has its own piece, which moves and fades with it; pieces
// that stay aligned are joined.
#include <algorithm>
#include <optional>

#include "base/text/unicode.h"
#include "curve/rect.h"
#include "stage-text/frame/justify.h"
#include "stage-text/paint/paint.h"

namespace stage {
namespace {

// A piece of a line before its transform is applied.
struct Band {
    double left, right;
    double y, thickness;  // y is the middle of the line
    Affine transform;
    Rgba color;
};

// Holds back the last band until one comes that can't be joined to it. The destructor writes the
// final one, so the list must outlive the writer.
class BandWriter {
  public:
    explicit BandWriter(DrawList& out) : out_(out) {}
    ~BandWriter() { flush(); }

    void add(const Band& band) {
        // Everything but the ends must be exactly equal, so a character that moves or fades
        // differently gets its own piece. A band from 0 to 10 and one from 10.3 to 20 become one
        // from 0 to 20, but a start at 10.6 opens a new one.
        if (last_ && last_->y == band.y && last_->thickness == band.thickness && last_->color == band.color &&
            last_->transform == band.transform && std::abs(last_->right - band.left) < 0.5) {
            // The next band may end further left than this one, which must not shorten the line.
            last_->right = std::max(last_->right, band.right);
            return;
        }
        flush();
        last_ = band;
    }

    void flush() {
        // Bands without width are dropped.
        if (!last_ || !(last_->right > last_->left)) return last_.reset();
        const double top = last_->y - last_->thickness / 2, bottom = last_->y + last_->thickness / 2;
        out_.push_back(
            FillItem{rect_path({last_->left, top}, {last_->right, bottom}), last_->transform, last_->color});
        // Without this, the next flush would draw the band again.
        last_.reset();
    }

  private:
    DrawList& out_;
    std::optional<Band> last_;
};

// Underlines go to the backgrounds and strikethroughs to the foregrounds. Each has its own writer,
// because alternating between the two heights would prevent any joining.
class DecorationPainter {
  public:
    DecorationPainter(const TextSource& source, const TextComposeContext& context, const AnimatedText& text,
                      ComposedText& out)
        : source_(source),
          context_(context),
          text_(text),
          under_(out.backgrounds),
          through_(out.foregrounds) {}

    void paint() {
        const TextBlockLayout& block = text_.frame.block;
        const bool truncated = std::ranges::any_of(text_.frame.marks, &TextMark::decorated);
        for (const BlockLine& line : block.lines) {
            // Spaces at the end have no line, unless dots follow. What was cut off also belongs to the last
            // line.
            uint32_t end = line.end;
            // Steps back over spaces and characters that weren't placed. A line "ab" with two
            // spaces after it, from 0 to 4, gets the end 2. A line of only spaces ends at its
            // first character and gets nothing.
            if (!truncated || &line != &block.lines.back())
                while (end > line.first && (!block.placements[end - 1].placed ||
                                            is_all_white_space(context_.cluster_text(end - 1))))
                    --end;
            // Bands only join if they arrive from left to right. That can differ from the order of
            // the text, so each character is compared with the end instead of stopping there.
            for (uint32_t i : characters_from_left(block, line))
                if (i < end && block.placements[i].placed) add_character(i);
        }
        for (const TextMark& mark : text_.frame.marks) {
            if (!mark.decorated) continue;
            // The mark takes the opacity and paint of its character but not its movement. It is a
            // copy, so the character's own state stays as it is.
            CharAnimState state = text_.states[mark.character];
            state.transform = {};
            add(mark.span, mark.x, mark.x + mark.width, mark.shift.y,
                source_.spans[mark.span].size * text_.frame.scale, state);
        }
    }

  private:
    void add_character(uint32_t i) {
        const CharPlacement& placement = text_.frame.block.placements[i];
        add(context_.cluster_spans[i], placement.box.min.x, placement.box.max.x, placement.baseline,
            placement.style.size, text_.states[i]);
    }

    void add(uint32_t index, double left, double right, double baseline, double size,
             const CharAnimState& state) {
        const TextSpan& span = source_.spans[index];
        if (!span.underline && !span.strikethrough) return;
        const FontMetrics& face = *context_.span_faces[index];
        // Each fill of the paint gets its own band. The colour is copied, so that the opacity can
        // be multiplied in without changing the shared paint.
        for (Rgba color : text_.paints[state.paint].fills) {
            color.a *= float(state.opacity);
            const auto band = [&](double position, double thickness) {
                return Band{left,
                            right,
                            baseline - size * position + size * thickness,
                            size * thickness,
                            state.transform,
                            color};
            };
            if (span.underline) under_.add(band(face.underline_position, face.underline_thickness));
            if (span.strikethrough) through_.add(band(face.strikeout_position, face.strikeout_thickness));
        }
    }

    const TextSource& source_;
    const TextComposeContext& context_;
    const AnimatedText& text_;
    BandWriter under_, through_;
};

}  // namespace

void paint_decorations(const TextSource& source, const TextComposeContext& context, const AnimatedText& text,
                       ComposedText& out) {
    // Most work is skipped if no span has a line. The painter is a temporary, so its writers flush
    // their last bands before this function returns.
    if (std::ranges::any_of(source.spans,
                            [](const TextSpan& span) { return span.underline || span.strikethrough; }))
        DecorationPainter(source, context, text, out).paint();
}

}  // namespace stage
