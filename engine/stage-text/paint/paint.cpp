#include "stage-text/paint/paint.h"

#include <algorithm>
#include <cmath>

#include "base/message.h"
#include "base/text/unicode.h"
#include "stage-shape/draw/primitives.h"
#include "stage-text/layout/glyph_runs.h"

namespace stage {
namespace {

// Writes glyphs to a list. Characters that are drawn alike share a run, since the painter works run by run.
class GlyphWriter {
  public:
    explicit GlyphWriter(DrawList& out) : out_(out) {}
    ~GlyphWriter() { set_blur(0); }

    // Adds one layer of paint: a fill or a stroke.
    void add(const TextGlyphRun& from, GlyphRange glyphs, Point shift, const CharAnimState& state,
             double middle, double stretch, const Rgba& color, const StrokeStyle* stroke) {
        if (glyphs.count == 0 || state.opacity <= 0 || (stroke && (from.has_colors || !(stroke->width > 0))))
            return;
        set_blur(float((state.blur.x + state.blur.y) / 2));
        Affine transform = state.transform;
        if (stretch != 1) transform = transform * Affine{1, 0, 0, stretch, 0, middle * (1 - stretch)};
        // Glyphs that are only moved need no transform.
        if (transform.a == 1 && transform.b == 0 && transform.c == 0 && transform.d == 1) {
            shift = shift + Point{transform.e, transform.f};
            transform = {};
        }
        GlyphRun& run = open_run(from, transform, float(state.opacity), color, stroke);
        for (uint32_t i = glyphs.first; i < glyphs.first + glyphs.count; ++i) {
            const DrawGlyph& glyph = from.run.glyphs[i];
            run.glyphs.push_back({glyph.id, float(glyph.x + shift.x), float(glyph.y + shift.y)});
        }
    }

  private:
    void set_blur(float sigma) {
        if (sigma == blur_) return;
        if (blur_ > 0) out_.push_back(Pop{});
        if (sigma > 0) out_.push_back(PushBlur{sigma});
        blur_ = sigma;
        from_ = nullptr;
    }

    GlyphRun& open_run(const TextGlyphRun& from, const Affine& transform, float opacity, const Rgba& color,
                       const StrokeStyle* stroke) {
        if (from_ == &from) {
            GlyphRun& last = std::get<GlyphRun>(out_.back());
            if (last.transform == transform && last.opacity == opacity && last.color == color &&
                last.stroke.has_value() == (stroke != nullptr) && (!stroke || *last.stroke == *stroke))
                return last;
        }
        from_ = &from;
        GlyphRun& run = std::get<GlyphRun>(out_.emplace_back(slice_glyph_run(from.run, 0, 0, {})));
        run.transform = transform;
        run.opacity = opacity;
        run.color = color;
        if (stroke) run.stroke = *stroke;
        return run;
    }

    DrawList& out_;
    const TextGlyphRun* from_ = nullptr;  // the source of the last run
    float blur_ = 0;
};

class TextPainter {
  public:
    TextPainter(const TextSource& source, const AnimatedText& text, DrawList& out)
        : text_(text), writer_(out), fills_first_(source.glyph_order == GlyphOrder::FillsFirst) {}

    void paint() {
        const uint32_t count = uint32_t(text_.states.size());
        for (uint32_t i = 0; i < count; ++i) paint_character(i, true, !fills_first_);
        if (fills_first_)
            for (uint32_t i = 0; i < count; ++i) paint_character(i, false, true);
        for (const TextMark& mark : text_.frame.marks) paint_mark(mark);
    }

  private:
    void paint_layers(const TextGlyphRun& from, GlyphRange glyphs, Point shift, const CharAnimState& state,
                      double middle, double stretch, bool fills, bool strokes) {
        const TextPaint& paint = text_.paints[state.paint];
        if (fills)
            for (const Rgba& color : paint.fills)
                writer_.add(from, glyphs, shift, state, middle, stretch, color, nullptr);
        if (strokes)
            for (const TextStroke& stroke : paint.strokes)
                writer_.add(from, glyphs, shift, state, middle, stretch, stroke.color, &stroke.style);
    }

    void paint_character(uint32_t i, bool fills, bool strokes) {
        const CharPlacement& placement = text_.frame.block.placements[i];
        if (placement.glyphs.count == 0) return;
        paint_layers(text_.frame.block.runs[placement.glyphs.run], placement.glyphs, placement.shift,
                     text_.states[i], placement.baseline - placement.style.shift, placement.style.stretch,
                     fills, strokes);
    }

    // The mark doesn't move, but fades with the character next to it.
    void paint_mark(const TextMark& mark) {
        const size_t beside = std::min<size_t>(mark.character, text_.states.size() - 1);
        CharAnimState state;
        state.opacity = text_.states[beside].opacity;
        state.paint = mark.span;
        for (const TextGlyphRun& run : mark.runs)
            paint_layers(run, {0, 0, uint32_t(run.run.glyphs.size())}, mark.shift, state, 0, 1, true, true);
    }

    const AnimatedText& text_;
    GlyphWriter writer_;
    const bool fills_first_;
};

void paint_background(const TextBackground& background, const Box& character, const BlockLine& line,
                      DrawList& out) {
    const double pad = background.padding;
    const Point from{character.min.x - pad, line.top - pad}, to{character.max.x + pad, line.bottom + pad};
    source::Rect rect{(from + to) * 0.5, std::abs(to.x - from.x), std::abs(to.y - from.y)};
    const double radius = std::min(std::abs(background.radius), std::min(rect.width, rect.height) / 2);
    rect.corners = {radius, radius, radius, radius};
    Path path;
    append_rect(path, rect);
    out.push_back(FillItem{path, {}, background.fill});
    if (const auto& stroke = background.stroke; stroke && stroke->style.width > 0)
        out.push_back(StrokeItem{std::move(path), stroke->style, {}, stroke->color});
}

void paint_backgrounds(const TextSource& source, const TextComposeContext& context,
                       const TextBlockLayout& block, DrawList& out) {
    if (std::ranges::none_of(source.spans, [](const TextSpan& span) { return span.background.has_value(); }))
        return;
    for (uint32_t i = 0; i < block.placements.size(); ++i) {
        const auto& background = source.spans[context.cluster_spans[i]].background;
        const CharPlacement& placement = block.placements[i];
        if (background && placement.placed && !is_all_white_space(context.cluster_text(i)))
            paint_background(*background, placement.box, block.lines[placement.line], out);
    }
}

}  // namespace

ComposedText paint_text_glyphs(const TextSource& source, const TextComposeContext& context,
                               const AnimatedText& text) {
    ComposedText out;
    paint_backgrounds(source, context, text.frame.block, out.backgrounds);
    paint_decorations(source, context, text, out);
    TextPainter(source, text, out.glyphs).paint();
    out.clip = text.frame.clip;
    out.width = text.frame.width;
    out.height = text.frame.height;
    out.scale = text.frame.scale;
    out.glyph_order = source.glyph_order;
    for (uint32_t i : text.frame.block.missing) out.missing += context.cluster_text(i);
    return out;
}

}  // namespace stage
