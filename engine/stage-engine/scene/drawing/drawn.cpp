/*
 * Draws solid, shape and text layers from their sampled properties and keeps the last drawing of
 * each layer. build_drawn_content compares a key of the sampled values with the kept one, and
 * calls draw_plain_layer only if they differ. That function picks the drawing by the layer's kind.
 * The result is a content with a placement in the layer's own space.
 */
#include "stage-engine/scene/drawing/drawn.h"

#include <algorithm>

#include "stage-kinds/layer_props.h"
#include "stage-shape/geometry.h"

namespace stage {

namespace {

// The sampled values that determine the drawing, without those that every layer has, which only place it in
// space and time. Includes their names, since a live preview may set different properties from frame to
// frame.
std::vector<PropValue> content_key(const EvaluatedLayerProps& props) {
    std::vector<PropValue> key;
    for (const PropSample& sample : props.samples) {
        // Properties that a group has too are the ones common to all layers, so they don't cause a
        // new drawing.
        if (find_layer_prop_def(LayerType::Group, sample.name)) continue;
        key.emplace_back(std::string(sample.name));
        key.push_back(*sample.value);
    }
    for (const CharSample& sample : props.char_samples) key.emplace_back(sample.value);
    return key;
}

Result<PlacedContent, EngineError> draw_solid(const EvaluatedLayerProps& props) {
    const double width = TRY(read_number_prop(props, "size.width"));
    const FrameSize size = TRY(round_draw_area(width, TRY(read_number_prop(props, "size.height"))));
    const SolidFill colour = {TRY(read_color_prop(props, "fill.color"))};
    return PlacedContent{std::make_shared<const LayerContent>(PaintContent{size.width, size.height, colour})};
}

// If a key overshoots and makes a side negative, that side lies on the other side of the origin.
Result<Path, EngineError> draw_outline(const EvaluatedLayerProps& props, ShapeKind kind, Point size) {
    // The centre keeps the sign while the sides lose it: a size of (-40, 20) gives the centre
    // (-20, 10) and a width of 40, so the shape covers x from -40 to 0.
    const Point centre = size * 0.5;
    const double width = std::abs(size.x), height = std::abs(size.y);
    if (kind == ShapeKind::Ellipse)
        return TRY(build_shape_source_path({source::Ellipse{centre, {width / 2, height / 2}}}));
    const double given = std::abs(TRY(read_number_prop(props, "corner.radius")));
    // Limits the radius to half the shorter side: on 100×40, a radius of 30 becomes 20.
    const double radius = std::min(given, std::min(width, height) / 2);
    return TRY(
        build_shape_source_path({source::Rect{centre, width, height, {radius, radius, radius, radius}}}));
}

Result<PlacedContent, EngineError> draw_shape(const EvaluatedLayerProps& props, ShapeKind kind) {
    Point size = {TRY(read_number_prop(props, "size.width")), 0};
    size.y = TRY(read_number_prop(props, "size.height"));
    Path outline = TRY(draw_outline(props, kind, size));
    const Rgba inside = TRY(read_color_prop(props, "fill.color"));
    // The fill comes first, so the stroke is painted over its edge.
    DrawList items = {FillItem{outline, {}, inside}};
    const double stroke = TRY(read_number_prop(props, "stroke.width"));
    if (stroke > 0) {
        const Rgba color = TRY(read_color_prop(props, "stroke.color"));
        items.push_back(StrokeItem{std::move(outline), {.width = stroke}, {}, color});
    }
    // Half the stroke lies outside the outline, so a width of 5 needs 2.5, rounded up to 3.
    const double margin = std::ceil(stroke / 2);
    // Computed from the size and not with drawing_bounds, which would also reserve room for mitred
    // corners. A size of (-40, 20) with a stroke of 5 gives x from -43 to 3 and y from -3 to 23.
    Box area;
    area.add(Point{std::min(size.x, 0.0) - margin, std::min(size.y, 0.0) - margin});
    area.add(Point{std::max(size.x, 0.0) + margin, std::max(size.y, 0.0) + margin});
    return place_drawing(std::move(items), round_outwards(area));
}

}  // namespace

Result<PlacedContent, EngineError> draw_plain_layer(const DocumentFonts* fonts,
                                                    const EvaluatedLayerProps& props) {
    const LayerKind& kind = props.layer->kind;
    if (std::holds_alternative<layer_kind::Solid>(kind)) return draw_solid(props);
    if (const auto* shape = std::get_if<layer_kind::Shape>(&kind)) return draw_shape(props, shape->shape);
    // The only place that dereferences the fonts, so they may be null for the other kinds.
    if (std::holds_alternative<layer_kind::Text>(kind)) return draw_text(*fonts, props);
    return invalid("도형이나 글이 필요하다");
}

Result<PlacedContent, EngineError> build_drawn_content(PreparedDocument& document,
                                                       const EvaluatedLayerProps& props) {
    std::optional<KeptLayerContent>& kept = document.caches.layers[props.layer->id].content;
    std::vector<PropValue> key = content_key(props);
    if (!kept || kept->key != key) {
        // If drawing fails, TRY returns before the assignment below, so the old key and drawing
        // stay together.
        PlacedContent drawn = TRY(draw_plain_layer(document.caches.fonts.get(), props));
        kept = {std::move(key), {.transform = drawn.placement, .content = std::move(drawn.content)}};
    }
    return PlacedContent{kept->drawn.content, kept->drawn.transform};
}

}  // namespace stage
