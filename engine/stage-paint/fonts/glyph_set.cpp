/*
 * Turns one glyph of a face into something drawable and files the results by glyph number.
 * read_glyph tries the colour paint graph first when the style is plain; otherwise the outline is
 * loaded, emboldened and stroked, in that order. A failed read still yields a glyph, marked Bad or
 * Bitmap and carrying a message, so callers can keep it like a good one.
 */
#include "stage-paint/fonts/glyph_set.h"

#include "base/message.h"
#include "curve/stroke/offset.h"
#include "curve/stroke/stroker.h"
#include "stage-paint/fonts/color_glyph.h"

namespace stage {

namespace {

// Counts one byte per verb plus the points themselves, not spare capacity.
size_t path_bytes(const Path& path) {
    return path.verbs.size() + path.points.size() * sizeof(Point);
}

std::string outline_fault(uint32_t id, const std::string& reason) {
    if (reason.empty()) return fill("글리프 {}의 윤곽선을 읽을 수 없다", id);
    return fill("글리프 {}의 윤곽선 오류 ({})", id, reason);
}

// Grows the outline by a distance on all sides, whichever way the font's contours turn.
Result<Path, std::string> embolden(Path outline, const GlyphStyle& style) {
    constexpr double tolerance = 0.05;
    // Scaling up first makes the tolerance a fraction of a pixel at the finest size wanted: with a
    // detail of 100, 0.05 is 0.0005 em, and an embolden of 0.02 em becomes an offset of 2. Detail
    // must not be 0, as the result is divided by it again.
    outline.transform(Affine::scale(style.detail, style.detail));
    const auto contours = path_to_contours(outline, tolerance);
    if (!contours) return fail(std::string(contours.error()));
    const Polylines region = overlay_contours(*contours, FillRule::NonZero);
    Path grown = contours_to_path(offset_contours(region, style.embolden * style.detail, {}));
    grown.transform(Affine::scale(1 / style.detail, 1 / style.detail));
    return grown;
}

// The stroke in a space where an em is one unit.
StrokeStyle unit_stroke(const GlyphStyle& style) {
    // The style holds lengths in pixels at stroke_size, so a width of 2 at 20 pixels per em
    // becomes 0.1 here. Divides by stroke_size, which the caller has checked to be above 0.
    StrokeStyle stroke = style.stroke;
    stroke.width /= style.stroke_size;
    stroke.dash_offset /= style.stroke_size;
    for (double& dash : stroke.dashes) dash /= style.stroke_size;
    return stroke;
}

Result<Path, std::string> styled_outline(GlyphReader& reader, const GlyphStyle& style, uint32_t id) {
    Path outline =
        TRY(style.hinted_size > 0 ? reader.hinted_outline(id, style.hinted_size) : reader.outline(id));
    // Has to come before stroking, because the distance is in em and stroking leaves the outline
    // in pixels.
    if (style.embolden > 0) outline = TRY(embolden(std::move(outline), style));
    if (style.stroke_size > 0) {
        Polylines lines;
        stroke_path(outline, unit_stroke(style), Affine::scale(style.stroke_size, style.stroke_size),
                    flatten_tolerance, lines);
        outline = polylines_to_path(lines);
    }
    return outline;
}

void read_colors(Glyph& glyph, GlyphReader& reader, const FaceInfo& face, const GlyphStyle& style,
                 uint32_t id) {
    // Colour glyphs are assembled from the outlines of other glyphs, so a failure is reported with
    // the number of the part, not of the whole.
    const OutlineSource outline = [&](uint32_t part) -> Result<Path, std::string> {
        auto path = reader.outline(part);
        if (!path) return fail(outline_fault(part, path.error()));
        return path;
    };
    auto colors = build_color_glyph(face, id, style.coords, glyph.text_color, outline);
    if (colors) {
        glyph.kind = Glyph::Kind::Color;
        glyph.shape.colors = std::move(colors->items);
        glyph.uses_text_color = colors->uses_text_color;
    } else {
        glyph.kind = Glyph::Kind::Bad;
        glyph.error = std::move(colors).error();
    }
}

}  // namespace

size_t Glyph::bytes() const {
    size_t sum = sizeof(Glyph) + path_bytes(shape.outline) + shape.colors.size() * sizeof(DrawItem);
    for (const DrawItem& item : shape.colors) {
        // An estimate: a shape is counted in full for each item that points to it, with room for
        // 16 stops whatever its paint.
        if (const auto* part = std::get_if<std::shared_ptr<const ShapeItem>>(&item))
            sum += sizeof(ShapeItem) + path_bytes((*part)->path) + 16 * sizeof(PaintStop);
        if (const auto* clip = std::get_if<PushClip>(&item)) sum += path_bytes(clip->path);
    }
    return sum;
}

void GlyphSet::keep(uint32_t id, std::unique_ptr<Glyph> glyph) {
    // Glyph 600 goes to page 2, slot 88. Pages skipped on the way stay null and cost one pointer
    // each.
    const size_t page = id / page_size;
    if (page >= pages_.size()) pages_.resize(page + 1);
    if (!pages_[page]) pages_[page] = std::make_unique<Page>();
    // Must be read before the move below empties the pointer, which may not be null.
    bytes += glyph->bytes();
    (*pages_[page])[id % page_size] = std::move(glyph);
}

std::unique_ptr<Glyph> read_glyph(GlyphReader& reader, const FaceInfo& face, const GlyphStyle& style,
                                  uint32_t id, Rgba text_color) {
    auto glyph = std::make_unique<Glyph>();
    if (style.plain() && has_color_glyph(face, id)) {
        // Set before read_colors, which hands this colour on to the builder.
        glyph->text_color = text_color;
        read_colors(*glyph, reader, face, style, id);
        return glyph;
    }
    auto outline = styled_outline(reader, style, id);
    if (outline) {
        glyph->shape.outline = *std::move(outline);
        glyph->box = control_box(glyph->shape.outline);
    } else {
        // A bitmap is looked for only once the outline has failed, and the message is kept even
        // when there is one.
        glyph->kind = reader.has_bitmap(id) ? Glyph::Kind::Bitmap : Glyph::Kind::Bad;
        glyph->error = outline_fault(id, outline.error());
    }
    return glyph;
}

}  // namespace stage
