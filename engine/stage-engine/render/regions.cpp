#include "stage-engine/render/regions.h"

#include <algorithm>
#include <cmath>

#include "stage-engine/scene/effect_nodes.h"
#include "stage-engine/scene/stages.h"
#include "stage-fx/run.h"

namespace stage {
namespace {

// Regions begin and end at multiples of these.
constexpr double step = 256, step_of_moving = 1024;
// Beyond it, what effects read around a region could outgrow a texture.
constexpr uint32_t max_side_of_moving = 5120;

std::optional<PixelRect> rect_between(double x0, double y0, double x1, double y1) {
    constexpr double limit = 2147483648.0;
    const auto fits = [](double v) { return v >= -limit && v < limit; };
    if (!(fits(x0) && fits(y0) && fits(x1) && fits(y1))) return std::nullopt;
    return PixelRect{int32_t(x0), int32_t(y0), uint32_t(x1 - x0), uint32_t(y1 - y0)};
}

std::optional<PixelRect> round_up(const PixelRect& rect, double step) {
    const auto down = [=](double v) { return std::floor(v / step) * step; };
    const auto up = [=](double v) { return std::ceil(v / step) * step; };
    return rect_between(down(rect.x), down(rect.y), up(rect.right()), up(rect.bottom()));
}

// The part of the canvas that an adjustment layer can change. Its picture is the canvas itself.
PixelRect covered_part(FrameSize canvas, const SceneLayer& layer) {
    const PixelRect all = {0, 0, canvas.width, canvas.height};
    const FrameSize size = measure_layer_node(layer);
    const double w = size.width, h = size.height;
    Box covered;
    for (const Point corner : {Point{0, 0}, Point{w, 0}, Point{w, h}, Point{0, h}})
        covered.add(layer.transform * corner);
    // Soft edges reach a pixel further.
    const auto rect = rect_between(std::floor(covered.min.x) - 2, std::floor(covered.min.y) - 2,
                                   std::ceil(covered.max.x) + 2, std::ceil(covered.max.y) + 2);
    if (!rect) return all;
    const PixelRect part = irect_intersection(*rect, all);
    return part.empty() ? PixelRect{0, 0, 1, 1} : part;
}

// What the effect needs of the picture before it. None: it can't tell.
std::optional<PixelRect> input_region(const EffectNode& node, const PixelRect& output) {
    if (!is_enabled(node)) return output;
    const auto* pass = std::get_if<EffectPass>(&node.kind);
    // Of a second picture it may read more than of the first.
    if (!pass || !input_keys(node).input_b.empty()) return std::nullopt;
    const auto plan = foresee_effect({pass->node.id, pass->node.kind, pass->node.props}, {0, 0, 1, 1});
    if (!plan || !plan->reads || !(*plan->reads < 1e9)) return std::nullopt;
    const auto by = int64_t(std::ceil(*plan->reads));
    return irect_outset(output, by, by, by, by);
}

}  // namespace

std::optional<PixelRect> layer_screen_rect(FrameSize canvas, const Affine& to_canvas) {
    const Affine back = inverse(to_canvas);
    // Edges on the canvas are soft, over about a pixel.
    const double w = canvas.width + 1.0, h = canvas.height + 1.0;
    Point min{INFINITY, INFINITY}, max{-INFINITY, -INFINITY};
    for (const Point corner : {Point{-1, -1}, {-1, h}, {w, -1}, {w, h}}) {
        const Point at = back * corner;
        min = {std::min(min.x, at.x), std::min(min.y, at.y)};
        max = {std::max(max.x, at.x), std::max(max.y, at.y)};
    }
    return rect_between(std::floor(min.x) - 1, std::floor(min.y) - 1, std::ceil(max.x) + 1,
                        std::ceil(max.y) + 1);
}

std::optional<PixelRect> seen_of_effects(FrameSize canvas, const SceneLayer& layer, bool moves) {
    const Stages& stages = stages_of(*layer.content);
    if (stages.effects.empty() || stages.plane) return std::nullopt;
    if (stages.adjustment) return covered_part(canvas, layer);
    const auto seen = layer_screen_rect(canvas, layer.transform);
    if (!seen) return std::nullopt;
    const auto wide = moves ? round_up(*seen, step_of_moving) : std::nullopt;
    return wide && std::max(wide->width, wide->height) <= max_side_of_moving ? wide : round_up(*seen, step);
}

EffectRegions plan_effect_regions(const Stages& stages, const std::optional<PixelRect>& seen) {
    EffectRegions regions{seen, std::vector<std::optional<PixelRect>>(stages.effects.size()), seen};
    for (size_t i = stages.effects.size(); i-- > 0;) {
        regions.outputs[i] = regions.input;
        if (regions.input) regions.input = input_region(*stages.effects[i], *regions.input);
    }
    return regions;
}

bool covers_region(const std::optional<PixelRect>& drawn, const std::optional<PixelRect>& wanted) {
    return !drawn || (wanted && irect_intersection(*drawn, *wanted) == *wanted);
}

}  // namespace stage
