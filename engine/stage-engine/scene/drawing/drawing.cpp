/*
 * Measures draw lists and turns them into contents of whole pixels. Each kind of item that draws
 * something has an item_box, and drawing_bounds joins these boxes into one for the list.
 * place_drawing shifts the items so that the area starts at pixel (0, 0), and returns the opposite
 * shift as the placement, so the drawing stays where it was in the layer.
 */
#include "stage-engine/scene/drawing/drawing.h"

#include <algorithm>

#include "base/match.h"
#include "base/message.h"
#include "stage-core/limits.h"

namespace stage {

namespace {

Box map_box(const Box& box, double margin, const Affine& by) {
    Box mapped;
    // Without this, an empty box would grow by the margin and count as drawn.
    if (box.empty()) return mapped;
    const Point min = box.min - Point{margin, margin}, max = box.max + Point{margin, margin};
    // The margin is added before mapping, so it scales with the item. All four corners are mapped
    // because a rotation can make any of them the outermost.
    for (const Point& corner : {min, Point{max.x, min.y}, max, Point{min.x, max.y}}) mapped.add(by * corner);
    return mapped;
}

// How far a stroke extends from its path. Mitred corners go up to the miter limit, and those of square caps
// up to 1.5 times as far as the line itself.
double stroke_reach(const StrokeStyle& stroke) {
    return 0.5 * stroke.width * std::max(stroke.miter_limit, 1.5);
}

// No glyph extends farther from its pen than this, in font sizes.
constexpr double glyph_reach = 1.5;

Box item_box(const GlyphRun& run) {
    Box pens;
    for (const DrawGlyph& glyph : run.glyphs) pens.add(Point{glyph.x, glyph.y});
    return map_box(pens, glyph_reach * run.size, run.transform);
}
Box item_box(const FillItem& item) {
    return map_box(bounding_box(item.path), 0, item.transform);
}
Box item_box(const StrokeItem& item) {
    return map_box(bounding_box(item.path), stroke_reach(item.stroke), item.transform);
}
Box item_box(const std::shared_ptr<const ShapeItem>& item) {
    return map_box(bounding_box(item->path), item->stroke ? stroke_reach(*item->stroke) : 0, item->transform);
}

}  // namespace

Result<FrameSize, EngineError> round_draw_area(double width, double height) {
    // Written as a negation so that NaN is refused along with infinity.
    if (!(std::isfinite(width) && std::isfinite(height)) || std::max(width, height) > max_drawing_side)
        return invalid(fill("아직 지원하지 않음. 그리기 영역이 너무 크다({}×{})", width, height));
    // A side of 10.2 becomes 11, and 0 becomes 1.
    const auto whole = [](double side) { return uint32_t(std::max(std::ceil(side), 1.0)); };
    return FrameSize{whole(width), whole(height)};
}

Box drawing_bounds(const DrawList& items) {
    Box all;
    // Adds up three sigmas for each blur in the list, as if all were nested, so the box may be too
    // large.
    double blur = 0;
    for (const DrawItem& item : items)
        match(
            item, [&](const PushBlur& push) { blur += 3 * push.sigma; },
            [&](const auto& drawn) {
                // Items without an item_box add nothing to the bounds.
                if constexpr (requires { item_box(drawn); }) all.add(item_box(drawn));
            });
    return all.empty() ? all : map_box(all, blur, {});
}

Box round_outwards(const Box& box) {
    return {{std::floor(box.min.x), std::floor(box.min.y)}, {std::ceil(box.max.x), std::ceil(box.max.y)}};
}

void transform_items(DrawList& items, const Affine& by) {
    if (by == Affine()) return;
    for (DrawItem& item : items)
        match(
            item,
            [&](std::shared_ptr<const ShapeItem>& shape) {
                // Shape items are shared and constant, so the list gets a moved copy and other
                // holders keep theirs.
                auto copy = std::make_shared<ShapeItem>(*shape);
                copy->transform = by * copy->transform;
                shape = std::move(copy);
            },
            [&](auto& other) {
                if constexpr (requires { other.transform; }) other.transform = by * other.transform;
            });
}

Result<PlacedContent, EngineError> place_drawing(DrawList items, const Box& area) {
    const FrameSize size = TRY(round_draw_area(area.width(), area.height()));
    transform_items(items, Affine::translate(-area.min));
    return PlacedContent{
        std::make_shared<const LayerContent>(VectorContent{size.width, size.height, std::move(items)}),
        Affine::translate(area.min)};
}

}  // namespace stage
