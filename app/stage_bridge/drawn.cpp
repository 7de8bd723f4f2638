/*
 * Works out which part of the picture a layer covers, as polygons for the non-zero rule. Draw
 * lists become filled and stroked contours, text and point clouds become boxes, and groups are put
 * together from their layers. Content that can't be followed more closely counts as its measured
 * rectangle. The area is then cut by the layer's masks, placed through its plane and transform,
 * and finally cut by its mattes, whose areas are found in the same way. The steps pass contours on
 * in a common direction, because areas are often joined by simply listing them together.
 */
#include "stage_bridge/drawn.h"

#include <algorithm>

#include "base/match.h"
#include "curve/measure.h"
#include "curve/stroke/offset.h"
#include "curve/stroke/stroker.h"
#include "stage-3d/instances.h"
#include "stage-engine/render/masks.h"
#include "stage-engine/scene/bounds.h"
#include "stage-engine/scene/drawing/composition.h"
#include "stage-engine/scene/drawing/drawing.h"
#include "stage-engine/scene/stages.h"
#include "stage-gpu/passes/masks.h"

namespace app {

using namespace stage;

namespace {

constexpr double tolerance = 0.25;   // for curves, in pixels
constexpr size_t max_points = 2000;  // areas with more points are replaced by their bounding box

// An empty box gives an area without contours, which callers take to mean that nothing is there.
Polylines rectangle(const Box& box) {
    Polylines area;
    if (!box.empty())
        area.append(std::array{box.min, Point{box.max.x, box.min.y}, box.max, Point{box.min.x, box.max.y}},
                    true);
    return area;
}
Polylines rectangle(FrameSize size) {
    return rectangle(Box{{0, 0}, {double(size.width), double(size.height)}});
}
Box box_around(const Polylines& area) {
    Box box;
    for (const Point& point : area.points) box.add(point);
    return box;
}
// Lists the contours side by side without computing their union. Overlaps are left to the non-zero
// rule, which counts them as filled as long as the directions agree.
void append(Polylines& area, const Polylines& more) {
    for (size_t i = 0; i < more.size(); ++i) area.append(more[i], true);
}
Polylines combined(const Polylines& a, const Polylines& b, OverlayRule how) {
    return overlay_contours(a, b, how, FillRule::NonZero);
}
// Gives all areas the same direction, because overlapping ones would cancel each other out otherwise.
void turn_back(Polylines& area) {
    for (const Polylines::Line& line : area.lines)
        std::reverse(area.points.begin() + line.begin, area.points.begin() + line.end);
}
Polylines moved(Polylines area, const Affine& by) {
    for (Point& point : area.points) point = by * point;
    // A mirroring transform, such as a scale of -1 and 1 with determinant -1, reverses the
    // direction of each contour, so it is turned back.
    if (by.determinant() < 0) turn_back(area);
    return area;
}

Polylines filled(Path path, const Affine& place, FillRule rule) {
    // The path is placed before it is flattened, so that the tolerance applies at the size at
    // which it is drawn.
    path.transform(place);
    auto contours = path_to_contours(path, tolerance);
    if (!contours) return {};
    if (contours->points.size() > max_points) return rectangle(box_around(*contours));
    // Contours for another fill rule are rewritten by the overlay, so that the rest of the code
    // can treat them as non-zero.
    if (rule != FillRule::NonZero) return overlay_contours(*contours, rule);
    double size = 0;
    // The sum gives the direction of the path as a whole. An outline of -100 with a hole of 30
    // gives -70, so both are turned and the hole stays a hole.
    for (size_t i = 0; i < contours->size(); ++i) size += signed_area((*contours)[i]);
    if (size < 0) turn_back(*contours);
    return *std::move(contours);
}
Polylines stroked(const Path& path, const StrokeStyle& style, const Affine& place) {
    Polylines lines;
    // The stroker applies the transform itself, so a mirrored result has to be turned back
    // afterwards.
    stroke_path(path, style, place, tolerance, lines);
    if (lines.points.size() > max_points) return rectangle(box_around(lines));
    if (place.determinant() < 0) turn_back(lines);
    return lines;
}

// Gives the area of a single draw item. Groups are handled by area_of_items.
struct ItemArea {
    bool clear;  // whether transparent items count, which is only the case if there are no others

    Polylines operator()(const FillItem& item) const {
        return clear || item.color.a > 0 ? filled(item.path, item.transform, item.fill_rule) : Polylines();
    }
    Polylines operator()(const StrokeItem& item) const {
        return clear || item.color.a > 0 ? stroked(item.path, item.stroke, item.transform) : Polylines();
    }
    Polylines operator()(const std::shared_ptr<const ShapeItem>& item) const {
        // Only a plain color can be recognized as transparent here. Shapes with any other brush
        // always count.
        const Rgba* color = std::get_if<Rgba>(&item->brush);
        if (color && color->a == 0 && !clear) return {};
        return item->stroke ? stroked(item->path, *item->stroke, item->transform)
                            : filled(item->path, item->transform, item->fill_rule);
    }
    // Other items add nothing here. Glyph runs are among them, because area_of_list measures text
    // on its own.
    Polylines operator()(const auto&) const { return {}; }
};

// Combines the items from `at` up to the end of the list or of the current group, and moves `at` behind them.
Polylines area_of_items(const DrawList& items, size_t& at, bool clear) {
    Polylines area;
    while (at < items.size()) {
        const DrawItem& item = items[at++];
        if (std::holds_alternative<Pop>(item)) break;
        const auto* clip = std::get_if<PushClip>(&item);
        // Each item that opens a group needs its own call, even if it has no effect on the area,
        // as with opacity. Otherwise its Pop would end the outer group too early.
        const bool opens = clip || std::holds_alternative<PushOpacity>(item) ||
                           std::holds_alternative<PushBlend>(item) || std::holds_alternative<PushBlur>(item);
        if (!opens) {
            append(area, std::visit(ItemArea{clear}, item));
            continue;
        }
        const Polylines group = area_of_items(items, at, clear);
        // A clip keeps the part of its group inside the path, or outside it if the clip is
        // inverse.
        append(area, clip ? combined(group, filled(clip->path, clip->transform, clip->fill_rule),
                                     clip->inverse ? OverlayRule::Difference : OverlayRule::Intersect)
                          : group);
    }
    return area;
}

// Extends the box by the placed outline of each glyph. If the font can't be found or the run can't
// be shaped, the box stays as it is.
void add_glyphs(Box& box, const GlyphRun& run, FontCache& fonts) {
    const auto font = fonts.find_checked_font(run.font);
    const auto shapes = font ? (*font)->shape_run(run, std::nullopt) : fail(font.error());
    if (!shapes) return;
    for (const RunGlyph& glyph : shapes->glyphs) {
        const Affine place = run.transform * Affine::translate(glyph.pen) * shapes->place;
        Path outline = glyph.shape->outline;
        if (outline.empty()) {
            // Glyphs made only of colored drawings have no outline, so the bounds of the drawing
            // stand in for it. Glyphs with neither, such as spaces, are skipped.
            const Box colors = drawing_bounds(glyph.shape->colors);
            if (!colors.empty()) outline = contours_to_path(rectangle(colors));
        }
        if (outline.empty()) continue;
        outline.transform(place);
        box.add(bounding_box(outline));
    }
}

// A list with text becomes one box around the text and the visible shapes. Without text the shapes
// keep their contours.
Polylines area_of_list(const DrawList& items, FontCache& fonts) {
    Box text;
    for (const DrawItem& item : items)
        if (const auto* run = std::get_if<GlyphRun>(&item)) add_glyphs(text, *run, fonts);
    // The first pass counts visible items only. The second, which includes transparent ones, runs
    // only if the first found neither text nor shapes, so that a fully transparent drawing still
    // has an area.
    for (const bool clear : {false, true}) {
        size_t at = 0;
        const Polylines area = area_of_items(items, at, clear);
        if (!text.empty() && !area.empty()) text.add(box_around(area));
        if (!text.empty()) return rectangle(text);
        if (!area.empty()) return area;
    }
    return {};
}

Polylines area_of_cloud(const CloudScene& scene) {
    const auto cloud = list_cloud_instances(scene, {});
    Box box;
    // If the instances can't be listed, the whole picture of the cloud counts.
    if (!cloud) return rectangle(FrameSize{scene.width, scene.height});
    for (const Instance& one : cloud->instances) {
        // Instance coordinates are divided by 16, so 40 becomes 2.5. Sizes aren't counted, and
        // soft and glowing points add only this one position.
        box.add(Point{one.a[0] / 16.0, one.a[1] / 16.0});
        if (one.kind != SoftPointKind && one.kind != GlowPointKind)
            box.add(Point{one.b[0] / 16.0, one.b[1] / 16.0});
    }
    return rectangle(box);
}

// Cuts an area by the layer's masks. Both are in pixels of the content.
Polylines masked(const Polylines& area, const MaskSet& set) {
    const auto masks = read_mask_part(set);
    // Masks that can't be read leave the area uncut.
    if (!masks) return area;
    // Stands for the fully open state. The bounding box is large enough, because the result is cut
    // to the area itself at the end.
    const Polylines all = rectangle(box_around(area));
    // Has no value until the first mask with a mode. If none has one, the area is returned uncut.
    std::optional<Polylines> open;
    for (const PathMask& mask : *masks) {
        if (!mask.mode) continue;
        Polylines shape = filled(mask.path, {}, mask.rule);
        if (mask.expansion != 0) shape = offset_contours(shape, mask.expansion, {});
        // Inverted after the expansion, so a growing shape makes the open part smaller.
        if (mask.inverted) shape = combined(all, shape, OverlayRule::Difference);
        const auto mode = MaskCombine(*mask.mode);
        // What a first mask starts from depends on its mode. On an area 100 wide, a first Subtract
        // over the left 40 starts from the whole and leaves 60, while a first mask in an adding
        // mode starts from nothing and leaves 40.
        if (mode == MaskCombine::Subtract)
            open = combined(open.value_or(all), shape, OverlayRule::Difference);
        else if (mode == MaskCombine::Intersect || mode == MaskCombine::Darken)
            open = combined(open.value_or(all), shape, OverlayRule::Intersect);
        else if (mode == MaskCombine::Difference && open)
            open = combined(*open, shape, OverlayRule::Xor);
        else
            open = open ? combined(*open, shape, OverlayRule::Union) : shape;
    }
    return open ? combined(area, *open, OverlayRule::Intersect) : area;
}

struct Finder {
    const PreparedDocument& document;
    FontCache& fonts;

    // Artboards have their own size. Other groups are as large as their layers.
    bool is_artboard(const SceneLayer& layer) const {
        const CheckedLayer* known = layer.pick ? document.checked->find_layer(layer.pick->layer) : nullptr;
        return known && std::holds_alternative<layer_kind::Artboard>(known->layer->kind);
    }
    Polylines of_content(const SceneLayer& layer, const LayerContent& content) const {
        return match(
            content.kind, [&](const VectorContent& drawn) { return area_of_list(drawn.items, fonts); },
            [&](const CloudContent& cloud) { return area_of_cloud(*cloud.scene); },
            [&](const StagedContent& staged) { return of_content(layer, *staged.inner); },
            [&](const CompositionContent& drawn) {
                const auto items = compose_draw_list(*drawn.composition, {});
                return items ? area_of_list(*items, fonts) : rectangle(measure_layer_node(content));
            },
            [&](const GroupContent& group) {
                if (is_artboard(layer)) return rectangle(measure_layer_node(content));
                Polylines area;
                // These areas already include the inner layers' transforms, so they are in the
                // pixels of the group.
                for (const SceneLayer& inner : group.layers) append(area, of_layer(inner));
                return area;
            },
            [&](const auto&) { return rectangle(measure_layer_node(content)); });
    }
    // The order follows the coordinates: masks are in pixels of the content and must cut before
    // the area is placed. Mattes come after, because the area of a matte layer is already placed
    // in the same picture.
    Polylines of_layer(const SceneLayer& layer) const {
        Polylines area = of_content(layer, *layer.content);
        const Stages& stages = stages_of(*layer.content);
        if (stages.masks) area = masked(area, *stages.masks);
        area = place_area(std::move(area), layer);
        for (const LayerMatte& matte : stages.mattes) {
            const bool inverted = matte.mode == MatteMode::AlphaInverted;
            if (matte.mode != MatteMode::LumaInverted)  // dark areas can be anywhere
                area = combined(area, of_layer(matte.layer),
                                inverted ? OverlayRule::Difference : OverlayRule::Intersect);
        }
        return area;
    }
};

}  // namespace

Polylines place_area(Polylines area, const SceneLayer& layer) {
    if (const LayerPlane* plane = stages_of(*layer.content).plane.get()) {
        Polylines seen;
        // The points outline the part of the layer that the projection can show. The area is cut
        // to it before it is projected. Without points, nothing is left of the area.
        for (const PlanePoint& point : plane->projection.points) seen.points.push_back({point.u, point.v});
        seen.end_line(true);
        area = combined(area, seen, OverlayRule::Intersect);
        for (Point& point : area.points) point = project(plane->projection.matrix, point).value_or(point);
    }
    return moved(std::move(area), layer.transform);
}

// The result is in the coordinates that the layer's transform leads to. For a layer inside a
// group, the caller must first multiply in the group's transform to get an area in the picture, as
// ControlList::add_inner does.
Polylines find_drawn_area(const PreparedDocument& document, const SceneLayer& layer, FontCache& fonts) {
    return Finder{document, fonts}.of_layer(layer);
}

}  // namespace app
