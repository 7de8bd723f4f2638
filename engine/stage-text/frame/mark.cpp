/*
 * Lays out the short mark that stands in for cut text, styled like a given span. The result is
 * independent of the line it will join: its glyphs are placed relative to the baseline, and its
 * width and any missing glyphs are reported along with them.
 */
#include "stage-text/frame/frame.h"

namespace stage {

constexpr float mark_slant = 12;  // degrees, like all text in boxes

Result<MarkLayout, TextError> layout_truncation_mark(const FontRegistry& fonts, const TextSource& source,
                                                     const TextComposeContext& context, uint32_t span,
                                                     std::string_view text, double scale) {
    LayoutStyleRun run = build_layout_style_run(source.spans[span], *context.span_faces[span],
                                                context.span_small_caps[span], false, scale)
                             .run;
    run.line_height_kind = LayoutStyleRun::LineHeight::Font;
    run.end = text.size();
    LayoutOptions options;
    options.slant = mark_slant;
    TextLayout layout = TRY(layout_text(fonts, text, {&run, 1}, options, nullptr, false));
    // Lifts the glyphs so that the mark's own baseline is at 0; the caller then only has to add
    // the baseline of the target line.
    for (TextGlyphRun& glyphs : layout.runs)
        for (DrawGlyph& glyph : glyphs.run.glyphs) glyph.y -= layout.lines.front().baseline;
    return MarkLayout{std::move(layout.runs), layout.lines.front().advance, !layout.missing.empty()};
}

Result<MarkLayout, TextError> layout_ellipsis(const FontRegistry& fonts, const TextSource& source,
                                              const TextComposeContext& context, uint32_t span,
                                              double scale) {
    MarkLayout mark = TRY(layout_truncation_mark(fonts, source, context, span, "…", scale));
    // A font without the ellipsis character gets three full stops instead, and that second result
    // is returned even if it has missing glyphs too.
    if (!mark.missing && !mark.runs.empty()) return mark;
    return layout_truncation_mark(fonts, source, context, span, "...", scale);
}

}  // namespace stage
