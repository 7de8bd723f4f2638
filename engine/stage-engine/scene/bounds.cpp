/*
 * Finds the box that a layer takes up on the canvas, and uses it to size groups. A layer with a
 * plane gets its outline from the plane's projected points, a flat one from the size of its
 * content, and both then pass through the layer's transform. Grouping joins these boxes with the
 * reach of effects, moves the layers so that the joined box starts at zero, and gives the group
 * the opposite shift. Layers with a plane can also be sorted by its depth, and content can be
 * tested for opacity.
 */
#include "stage-engine/scene/bounds.h"

#include <algorithm>

#include "base/match.h"
#include "base/message.h"
#include "curve/measure.h"
#include "stage-core/limits.h"
#include "stage-engine/error.h"
#include "stage-engine/scene/drawing/drawing.h"
#include "stage-engine/scene/effects/effect_nodes.h"
#include "stage-engine/scene/stages.h"
#include "stage-fx/run.h"

namespace stage {

namespace {

const LayerPlane* plane_of(const SceneLayer& layer) {
    return stages_of(*layer.content).plane.get();
}

// True if it affects the whole canvas, wherever its own content is.
bool fills_canvas(const SceneLayer& layer) {
    return plane_of(layer) || reads_backdrop(stages_of(*layer.content));
}

// True if all its pixels are opaque.
bool is_solid(const FillDescription& fill) {
    return match(
        fill, [](const SolidFill& solid) { return solid.color.a == 1; },
        [](const auto& gradient) {
            // Without stops, all_of would be true for a gradient that has no colour at all, so
            // that case is ruled out first.
            return !gradient.stops.empty() && std::ranges::all_of(gradient.stops, [](const FillStop& stop) {
                return stop.color.a == 1;
            });
        });
}

// True if it outlines the whole picture, as a rectangle without rounded corners does.
bool covers_picture(const FillItem& item, double width, double height) {
    const Path& path = item.path;
    if (item.color.a != 1 || item.transform != Affine() || path.verbs.size() > 20) return false;
    const Point corners[] = {{0, 0}, {width, 0}, {width, height}, {0, height}};
    const auto is_line = [](Verb verb) { return verb == Verb::Line || verb == Verb::Close; };
    if (path.verbs.empty() || !std::ranges::all_of(path.verbs.begin() + 1, path.verbs.end(), is_line))
        return false;
    // Repeated points are dropped, then a last point that closes the outline. For 100 by 50, (0,0)
    // (0,0) (100,0) (100,50) (0,50) (0,0) leaves the four corners. They must start at the top left
    // and follow this order, so the same rectangle begun at another corner counts as not covering.
    std::vector<Point> outline;
    for (const Point& p : path.points)
        if (outline.empty() || !(outline.back() == p)) outline.push_back(p);
    if (outline.size() == 5 && outline.back() == outline.front()) outline.pop_back();
    return std::ranges::equal(outline, corners);
}

// What effects such as shadows add around the layer's content.
Box spread_of_effects(const SceneLayer& layer) {
    const Stages& stages = stages_of(*layer.content);
    if (stages.effects.empty()) return {};
    const FrameSize size = measure_layer_node(layer);
    PixelRect all{0, 0, size.width, size.height};
    for (const auto& node : stages.effects) {
        const auto* pass = std::get_if<EffectPass>(&node->kind);
        if (!pass || !pass->node.enabled) continue;
        // Each effect is given the area that the ones before it have reached, so their spreads add
        // up. If there is no plan or no union, the area stays as it was.
        const auto plan = foresee_effect({pass->node.id, pass->node.kind, pass->node.props}, all);
        if (plan) all = irect_union(all, plan->output).value_or(all);
    }
    const double x = all.x, y = all.y, right = double(all.right()), bottom = double(all.bottom());
    Box box;
    // All four corners are needed, because after a rotation any of them may be the outermost one.
    for (const Point corner : {Point{x, y}, {right, y}, {x, bottom}, {right, bottom}})
        box.add(layer.transform * corner);
    return box;
}

Box cut(const Box& box, const Box& to) {
    const Box inside{{std::max(box.min.x, to.min.x), std::max(box.min.y, to.min.y)},
                     {std::min(box.max.x, to.max.x), std::min(box.max.y, to.max.y)}};
    // Boxes that only touch have no area in common and give an empty box.
    return inside.min.x < inside.max.x && inside.min.y < inside.max.y ? inside : Box();
}

// Leaves out what lies so far from the canvas that no drawing could hold both.
Box limit(const Box& box, Point canvas) {
    constexpr double reach = max_drawing_side / 2;
    // Only a box with a side above the maximum is cut, to a square around the middle of the
    // canvas. For a canvas of 1920 by 1080 that middle is (960, 540).
    if (std::max(box.width(), box.height()) <= max_drawing_side) return box;
    const double x = std::floor(canvas.x / 2), y = std::floor(canvas.y / 2);
    return cut(box, {{x - reach, y - reach}, {x + reach, y + reach}});
}

}  // namespace

std::optional<Point> project(const PerspectiveMatrix& m, Point p) {
    double h[3];
    for (int i = 0; i < 3; ++i) h[i] = m[i][0] * p.x + m[i][1] * p.y + m[i][2];
    // Written as a negation so that NaN is refused too. With a last row of (0, 0, 2) and the other
    // rows as in the identity, (10, 20) becomes (5, 10).
    if (!(h[2] > 0)) return std::nullopt;
    return Point{h[0] / h[2], h[1] / h[2]};
}

Result<LayerBounds, EngineError> compute_layer_bounds(const SceneLayer& layer) {
    LayerBounds bounds;
    const std::optional<Point> anchor = layer.pick ? std::optional(layer.pick->anchor) : std::nullopt;
    if (const LayerPlane* plane = plane_of(layer)) {
        // An anchor behind the camera is left empty, and the layer still gets its bounds.
        if (anchor) bounds.anchor = project(plane->projection.matrix, *anchor);
        for (const PlanePoint& p : plane->projection.points) bounds.outline.push_back({p.x, p.y});
        if (bounds.outline.empty()) return invalid("레이어의 경계가 비었다");
    } else {
        const FrameSize size = measure_layer_node(layer);
        const double w = size.width, h = size.height;
        bounds.anchor = anchor;
        bounds.outline = {{0, 0}, {w, 0}, {w, h}, {0, h}};
    }
    Box around;
    if (bounds.anchor) bounds.anchor = layer.transform * *bounds.anchor;
    for (Point& p : bounds.outline) around.add(p = layer.transform * p);
    if (!std::ranges::all_of(bounds.outline, [](Point p) { return is_finite(p); }) ||
        (bounds.anchor && !is_finite(*bounds.anchor)))
        return invalid("레이어 경계나 기준점이 유한하지 않다");
    bounds.min = around.min, bounds.max = around.max;
    return bounds;
}

Result<SceneLayer, EngineError> group_layers(FrameSize canvas, std::vector<SceneLayer> layers) {
    const Point corner{double(canvas.width), double(canvas.height)};
    Box all;
    for (const SceneLayer& layer : layers) {
        const LayerBounds bounds = TRY(compute_layer_bounds(layer));
        all.add(Box{bounds.min, bounds.max});
        // Such a layer adds the whole canvas to its own bounds. For others, effects count up to
        // one canvas size beyond the bounds: on a canvas 1000 wide, a layer from 100 to 200 can
        // add at most the range from -900 to 1200.
        if (fills_canvas(layer)) all.add(Box{{0, 0}, corner});
        // The group may lie anywhere, so effects aren't cut off at the canvas, but where they reach further
        // than that is large.
        else if (const Box seen = cut(spread_of_effects(layer), {bounds.min - corner, bounds.max + corner});
                 !seen.empty())
            all.add(seen);
    }
    all = limit(all, corner);
    all = all.empty() ? Box{{0, 0}, {0, 0}} : round_outwards(all);
    const FrameSize size = TRY(round_draw_area(all.width(), all.height()));
    MovedContents moved;
    // The shift here and the group's transform below cancel out, so nothing moves on the canvas.
    // With a minimum of (-30, 10), the layers move by (30, -10) and the group by (-30, 10).
    for (SceneLayer& layer : layers) TRY(transform_layer_tree(layer, Affine::translate(-all.min), moved));
    SceneLayer group = wrap_layer_content({GroupContent{size.width, size.height, std::move(layers)}});
    group.transform = Affine::translate(all.min);
    return group;
}

Result<std::vector<SceneLayer>, EngineError> order_layers_by_depth(std::vector<SceneLayer> layers) {
    // This has to come before sorting, as a NaN depth would break the strict ordering that the
    // sort requires.
    for (const SceneLayer& layer : layers)
        if (const LayerPlane* plane = plane_of(layer); plane && !std::isfinite(plane->depth))
            return fail(ThreeDError{ThreeDError::Invalid{"레이어 깊이가 유한하지 않다"}});
    // Each run of layers with planes is sorted on its own. Depths 5, 9, flat, 1, 3 become 9, 5,
    // flat, 3, 1, and layers of equal depth keep their order.
    for (auto first = layers.begin(); first != layers.end();) {
        const auto end =
            std::find_if(first, layers.end(), [](const auto& layer) { return !plane_of(layer); });
        std::stable_sort(first, end, [](const SceneLayer& a, const SceneLayer& b) {
            return plane_of(a)->depth > plane_of(b)->depth;
        });
        first = end == layers.end() ? end : end + 1;
    }
    return layers;
}

bool is_layer_opaque(const LayerContent& content) {
    // False may also mean that opacity wasn't established: groups and vectors with more than one
    // item end up there, whatever they show.
    return match(
        content.kind, [](const PictureContent& shown) { return shown.opaque; },
        [](const PaintContent& paint) { return is_solid(paint.fill); },
        [](const VectorContent& vector) {
            const auto* fill = vector.items.size() == 1 ? std::get_if<FillItem>(&vector.items[0]) : nullptr;
            return fill && covers_picture(*fill, vector.width, vector.height);
        },
        [](const auto&) { return false; });
}

}  // namespace stage
