// Draws text layers as vectors.
#include <numbers>

#include "base/message.h"
#include "stage-engine/scene/drawing/drawn.h"
#include "stage-engine/scene/drawing/text_source.h"

namespace stage {

namespace {

// ---- Text without a box: it has one style, and keys can move single characters

struct GlyphTransform {
    // Defaults change nothing, so a character that no key touches keeps its place, size and
    // opacity.
    Point offset;
    double rotation = 0;  // degrees
    double scale = 1, opacity = 1;
};

// If several keys affect a character, their movements add up, and scales and opacities multiply.
Result<std::vector<GlyphTransform>, EngineError> read_glyph_transforms(std::span<const CharSample> samples,
                                                                       size_t characters) {
    // One entry for each character, indexed like the clusters of the layout.
    std::vector<GlyphTransform> transforms(characters);
    for (const auto& [channel, value] : samples) {
        // The end is exclusive. With 5 characters, the range 2 to 5 passes and covers 2, 3 and 4,
        // while 2 to 6 fails. This check is what keeps the index below within the vector.
        if (channel->start > channel->end || channel->end > characters)
            return invalid("글자 키가 글자 수를 넘었다");
        for (size_t i = channel->start; i < channel->end; ++i) {
            GlyphTransform& character = transforms[i];
            if (channel->prop == "scale")
                character.scale *= value;
            else if (channel->prop == "opacity")
                character.opacity *= value;
            else if (channel->prop == "offset.x")
                character.offset.x += value;
            else if (channel->prop == "offset.y")
                character.offset.y += value;
            else if (channel->prop == "rotation")
                character.rotation += value;
            else
                return invalid(fill("아직 지원하지 않음. 글자 속성 {}", channel->prop));
        }
    }
    return transforms;
}

// Each character turns and grows around the centre of its box.
Result<void, EngineError> apply_glyph_transforms(TextLayout& layout, std::span<const CharSample> samples) {
    // Clusters are the unit in which keys count characters, so their number is the limit for the
    // ranges.
    const std::vector<GlyphTransform> transforms =
        TRY(read_glyph_transforms(samples, layout.clusters.size()));
    for (size_t i = 0; i < transforms.size(); ++i) {
        const LayoutCluster& character = layout.clusters[i];
        const auto& [offset, rotation, scale, opacity] = transforms[i];
        // A character with an empty box has no centre, so it turns and grows around the origin of
        // the layout.
        const Point centre = character.box.empty() ? Point() : character.box.centre();
        // Read from right to left: the centre goes to the origin, the character is scaled and
        // turned there, then moved back with its offset. With the centre at x = 10, scale 2 and
        // offset 3, a point at x = 12 becomes 2, then 4, then 17.
        const Affine moved = Affine::translate(offset + centre) *
                             Affine::rotate(rotation * std::numbers::pi / 180) * Affine::scale(scale, scale) *
                             Affine::translate(-centre);
        // The opacity test is negated so that NaN fails too. It comes before the skip below, so
        // bad values are reported even for characters that draw nothing.
        if (!is_finite(moved) || !(opacity >= 0 && opacity <= 1))
            return invalid("글자 변형은 유한해야 하고 불투명도는 0~1이어야 한다");
        if (character.glyphs.count == 0) continue;
        // This changes the whole run, not just the glyphs of this character, so characters can
        // only move alone if their runs are separate. The new transform goes on the left because
        // it acts on glyphs already placed by the layout.
        GlyphRun& run = layout.runs[character.glyphs.run].run;
        run.transform = moved * run.transform;
        run.opacity *= float(opacity);
    }
    return {};
}

// Where x = 0 is in the text, as a fraction of its width.
double align_factor(TextAlign align) {
    // Start and Justify both give 0: the text begins at x = 0.
    return align == TextAlign::Center ? 0.5 : align == TextAlign::End ? 1 : 0;
}

Result<Box, EngineError> text_area(const DrawList& items) {
    const Box bounds = drawing_bounds(items);
    // Text that draws nothing, such as an empty one, gets an area of zero size at the origin
    // instead of an error.
    if (bounds.empty()) return Box{{0, 0}, {0, 0}};
    if (!is_finite(bounds.min) || !is_finite(bounds.max)) return invalid("글자 좌표가 너무 크다");
    return round_outwards(bounds);
}

Result<PlacedContent, EngineError> draw_plain_text(const DocumentFonts& fonts,
                                                   const EvaluatedLayerProps& props) {
    const TextLayoutRequest request = TRY(read_plain_text(fonts, props));
    const std::string_view text = TRY(read_text_prop(props, "text"));
    // Keys on characters need the ranged layout, because apply_glyph_transforms changes runs one
    // character at a time.
    const auto lay_out = props.char_samples.empty() ? layout_text_uniform : layout_text_ranged;
    Result<TextLayout, TextError> layout = lay_out(*fonts.registry, text, request);
    if (!layout) return fail(text_layer_error(*props.layer, std::move(layout).error()));
    // Characters move before the area is measured further down, so the area includes glyphs that
    // leave their usual place.
    if (!props.char_samples.empty()) TRY(apply_glyph_transforms(*layout, props.char_samples));
    TRY(check_missing_characters(props, missing_characters(text, *layout)));

    const Rgba colour = TRY(read_color_prop(props, "fill.color"));
    DrawList items;
    for (TextGlyphRun& run : layout->runs) {
        run.run.color = colour;
        items.emplace_back(std::move(run.run));
    }
    const Box area = TRY(text_area(items));
    PlacedContent placed = TRY(place_drawing(std::move(items), area));
    // Wrapped text is aligned within its wrap width, other text within the width the layout
    // measured.
    const double width = request.wrap_width ? *request.wrap_width : layout->width;
    // Shifts the text so that the layer's x = 0 falls at its start, middle or end. Centred text
    // with a wrap width of 200 moves left by 100, and right-aligned text by 200.
    placed.placement = Affine::translate({-align_factor(request.align) * width, 0}) * placed.placement;
    return placed;
}

// ---- Text in a box, whose upper left corner is the layer's origin

Result<PlacedContent, EngineError> draw_boxed_text(const DocumentFonts& fonts,
                                                   const EvaluatedLayerProps& props) {
    const std::string_view text = TRY(read_text_prop(props, "text"));
    const TextSource source = TRY(build_text_source(fonts, props, text));
    const Result<ComposedText, TextError> composed = compose_text(*fonts.registry, source);
    if (!composed) return fail(text_layer_error(*props.layer, composed.error()));
    TRY(check_missing_characters(props, composed->missing));

    DrawList items = composed_text_to_draw_items(*composed);
    Box area = TRY(text_area(items));
    // The area covers the box as well as the glyphs: glyphs may reach outside the box, and a box
    // larger than its text still counts in full.
    area.add(round_outwards({{0, 0}, {composed->width, composed->height}}));
    return place_drawing(std::move(items), area);
}

}  // namespace

Result<PlacedContent, EngineError> draw_text(const DocumentFonts& fonts, const EvaluatedLayerProps& props) {
    return TRY(is_text_boxed(props)) ? draw_boxed_text(fonts, props) : draw_plain_text(fonts, props);
}

}  // namespace stage
