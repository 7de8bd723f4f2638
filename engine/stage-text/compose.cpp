/*
 * Turns a text source into a composed text, and that into a flat draw list. The checks run first,
 * then layout, animators and painting in turn, and an error from a step ends the work. A source
 * without clusters skips those later steps but still gets the size of its box.
 */
#include "curve/rect.h"
#include "stage-text/check/check.h"
#include "stage-text/paint/paint.h"

namespace stage {
namespace {

ComposedText compose_nothing(const TextSource& source) {
    ComposedText text;
    if (source.box != TextBox::Auto) text.width = source.width;
    if (source.box == TextBox::Fixed) text.height = source.height;
    text.glyph_order = source.glyph_order;
    return text;
}

}  // namespace

Result<ComposedText, TextError> compose_text(const FontRegistry& fonts, const TextSource& source) {
    TRY(check_text_source(source));
    if (source.vertical) return fail(TextError{TextError::Kind::Unsupported, "세로쓰기는 아직 하지 않는다"});
    const TextComposeContext context = TRY(build_compose_context(fonts, source));
    if (context.clusters.empty()) return compose_nothing(source);
    ComposedFrame frame = TRY(compose_text_frame(fonts, source, context, !source.animators.empty()));
    return paint_text_glyphs(source, context,
                             TRY(apply_text_animators(fonts, source, context, std::move(frame))));
}

DrawList composed_text_to_draw_items(const ComposedText& text) {
    DrawList items;
    // The clip holds until the Pop at the end, so both must depend on the same condition.
    // Backgrounds go first to lie under the glyphs.
    if (text.clip) items.push_back(PushClip{rect_path(text.clip->min, text.clip->max), {}});
    for (const DrawList* list : {&text.backgrounds, &text.glyphs, &text.foregrounds})
        items.insert(items.end(), list->begin(), list->end());
    if (text.clip) items.push_back(Pop{});
    return items;
}

}  // namespace stage
