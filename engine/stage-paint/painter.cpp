/*
 * Connects the checks, the fonts and the renderer. Both ways of painting first check the list,
 * then make a function that shapes its glyph runs, and pass list and function to the renderer.
 * paint_pixels() draws into memory that the caller already has, while paint_draw_list_part() asks
 * for memory once the renderer knows which area is touched. The caches in State are used by each
 * drawing in turn, without a lock.
 */
#include "stage-paint/painter.h"
#include "stage-core/limits.h"

#include "stage-paint/check.h"

namespace stage {

struct VectorPainter::State {
    VectorRenderer renderer;
    FontCache fonts;
    CheckedPictures pictures;
};

VectorPainter::VectorPainter() : state(std::make_unique<State>()) {}
VectorPainter::~VectorPainter() = default;

namespace {

// Has to run before glyph_shaper() is used, because shaping looks up fonts as already checked.
Result<void, PaintError> check(VectorPainter::State& state, const DrawList& list) {
    state.fonts.drop_unused();
    state.pictures.drop_unused();
    return check_draw_list(list, state.fonts, state.pictures);
}

// A blur can bring distant glyphs into view.
GlyphShaper glyph_shaper(FontCache& fonts, const DrawList& list, const PixelRect& area) {
    // Stays empty if the list has a blur, so that shaping gets no limit.
    std::optional<Box> visible;
    if (std::ranges::none_of(list,
                             [](const DrawItem& item) { return std::holds_alternative<PushBlur>(item); }))
        visible = Box{{double(area.x), double(area.y)}, {double(area.right()), double(area.bottom())}};
    // The function refers to the font cache but has its own copy of the box. It must not outlive
    // the painter.
    return [&fonts, visible](const GlyphRun& run, size_t) -> Result<RunShapes, PaintError> {
        return TRY(fonts.find_checked_font(run.font))->shape_run(run, visible);
    };
}

}  // namespace

Result<void, PaintError> paint_pixels(VectorPainter& painter, const DrawList& list, PixelTarget target,
                                      uint32_t largest_side) {
    VectorPainter::State& state = *painter.state;
    TRY(check(state, list));
    // The box for the glyphs is the whole target, in pixels from its top left corner.
    const GlyphShaper glyphs = glyph_shaper(state.fonts, list, {0, 0, target.width, target.height});
    return state.renderer.draw(list, glyphs, target, largest_side);
}

Result<PaintedPart, PaintError> paint_draw_list_part(VectorPainter& painter, const DrawList& list,
                                                     uint32_t width, uint32_t height, uint32_t largest_side,
                                                     const PixelMemorySource& memory,
                                                     std::optional<PixelRect> wanted) {
    const PixelRect whole{0, 0, width, height};
    // `wanted` may reach beyond the picture: in one of 150×90, {-10, -10, 70, 200} leaves {0, 0,
    // 60, 90}.
    const PixelRect area = wanted ? irect_intersection(whole, *wanted) : whole;
    // Only the drawn area has to fit: a line of text may be longer than any picture.
    if (width < 1 || height < 1 || std::max(width, height) > max_drawing_side ||
        std::max(area.width, area.height) > largest_side)
        return fail(PaintError{PaintError::BadSize{width, height}});
    VectorPainter::State& state = *painter.state;
    TRY(check(state, list));
    PaintedPart part;
    // The renderer calls this with the area it will touch. The memory is kept in `part` and the
    // renderer gets a view of it. Without a call, `part` keeps its null pointer.
    const auto give_pixels = [&](const PixelRect& touched) -> PixelTarget {
        // The size_t comes first so that the product isn't computed in 32 bits.
        part = {memory(size_t(touched.width) * touched.height * 4), touched};
        return {part.pixels.get(), touched.width, touched.height, size_t(touched.width) * 4};
    };
    const GlyphShaper glyphs = glyph_shaper(state.fonts, list, area);
    TRY(state.renderer.draw_part(list, glyphs, area, give_pixels, largest_side));
    return part;
}

}  // namespace stage
