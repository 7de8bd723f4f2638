#include "stage-engine/render/regions.h"

#include <algorithm>
#include <cmath>

#include "curve/measure.h"
#include "stage-core/limits.h"
#include "stage-engine/render/layers.h"
#include "stage-engine/scene/effects/effect_nodes.h"
#include "stage-engine/scene/space/plane.h"
#include "stage-engine/scene/stages.h"
#include "stage-fx/run.h"

namespace stage {
namespace {

// Regions begin and end at multiples of these.
constexpr double step = 256, step_of_moving = 1024;
// Beyond this size, what effects read around a region might not fit into a texture.
constexpr uint32_t max_side_of_moving = 5120;

std::optional<PixelRect> rect_between(double x0, double y0, double x1, double y1) {
    constexpr double limit = 2147483648.0;
    const auto fits = [](double v) { return v >= -limit && v < limit; };
    if (!(fits(x0) && fits(y0) && fits(x1) && fits(y1))) return std::nullopt;
    return PixelRect{int32_t(x0), int32_t(y0), uint32_t(x1 - x0), uint32_t(y1 - y0)};
}

// The pixels around the given rectangle, which is first extended by `margin` on each side and then mapped.
std::optional<PixelRect> map_rect(const PixelRect& rect, const Affine& by, double margin) {
    const Point low{rect.x - margin, rect.y - margin};
    const Point high{rect.right() + margin, rect.bottom() + margin};
    Box mapped;
    for (const Point corner : {low, Point{high.x, low.y}, high, Point{low.x, high.y}})
        mapped.add(by * corner);
    return rect_between(std::floor(mapped.min.x) - 1, std::floor(mapped.min.y) - 1,
                        std::ceil(mapped.max.x) + 1, std::ceil(mapped.max.y) + 1);
}

// If so, it pays off to draw only the visible part, even if the rest may be needed later. A news ticker or
// the credits of a film may not fit into any texture.
bool is_far_larger(const PixelRect& drawn, const PixelRect& canvas) {
    return double(drawn.width) * drawn.height > 4.0 * canvas.width * canvas.height || !fits_texture(drawn);
}

std::optional<PixelRect> round_up(const PixelRect& rect, double step) {
    const auto down = [=](double v) { return std::floor(v / step) * step; };
    const auto up = [=](double v) { return std::ceil(v / step) * step; };
    return rect_between(down(rect.x), down(rect.y), up(rect.right()), up(rect.bottom()));
}

// The area that the effects may turn the content's rectangle into, or nothing if that can't be predicted.
std::optional<PixelRect> reach_of_effects(const Stages& stages, PixelRect rect) {
    for (const auto& node : stages.effects) {
        if (!is_enabled(*node)) continue;
        const auto* pass = std::get_if<EffectPass>(&node->kind);
        if (!pass) return std::nullopt;
        const auto plan = foresee_effect({pass->node.id, pass->node.kind, pass->node.props}, rect);
        const auto both = plan ? irect_union(rect, plan->output) : std::nullopt;
        if (!both) return std::nullopt;
        rect = *both;
    }
    return rect;
}

// The area of the picture before it that the effect needs, or nothing if that can't be predicted.
std::optional<PixelRect> input_region(const EffectNode& node, const PixelRect& output) {
    if (!is_enabled(node)) return output;
    const auto* pass = std::get_if<EffectPass>(&node.kind);
    // It may read more of a second picture than of the first.
    if (!pass || !input_keys(node).input_b.empty()) return std::nullopt;
    const auto plan = foresee_effect({pass->node.id, pass->node.kind, pass->node.props}, {0, 0, 1, 1});
    if (!plan || !plan->reads || !(*plan->reads < 1e9)) return std::nullopt;
    const auto by = int64_t(std::ceil(*plan->reads));
    return irect_outset(output, by, by, by, by);
}

}  // namespace

std::optional<PixelRect> layer_screen_rect(const PixelRect& canvas, const Affine& to_canvas) {
    // Edges on the canvas are softened over about a pixel.
    return map_rect(canvas, inverse(to_canvas), 1);
}

PixelRect touched_part(const PixelRect& canvas, const SceneLayer& layer) {
    const Stages& stages = stages_of(*layer.content);
    if (stages.plane || stages.continuous) return canvas;
    const PixelRect content = whole_area(measure_layer_node(layer));
    // An adjustment layer's effects work on the canvas but show only within the layer's rectangle.
    const auto reach = stages.adjustment ? content : reach_of_effects(stages, content);
    const auto rect = reach ? map_rect(*reach, layer.transform, 0) : std::nullopt;
    if (!rect) return canvas;
    const PixelRect part = irect_intersection(*rect, canvas);
    return part.empty() ? PixelRect{canvas.x, canvas.y, 1, 1} : part;
}

uint32_t fineness_of(const SceneLayer& layer) {
    if (!std::holds_alternative<VectorContent>(layer.content->kind) &&
        !std::holds_alternative<CompositionContent>(layer.content->kind))
        return 1;
    constexpr double blurred = 1.4;  // smaller enlargements can hardly be seen
    const FrameSize size = measure_layer_node(*layer.content);
    const uint32_t most = std::min(64u, max_drawing_side / std::max({size.width, size.height, 1u}));
    uint32_t texels = 1;
    for (const double scale = largest_scale(layer.transform); 2 * texels <= most && scale > blurred * texels;)
        texels *= 2;
    return texels;
}

std::optional<PixelRect> seen_part(const PixelRect& canvas, const SceneLayer& layer, bool moves) {
    const Stages& stages = stages_of(*layer.content);
    if (stages.plane && !fits_texture(whole_area(measure_layer_node(layer))))
        return seen_part_of_plane(*stages.plane, measure_layer_node(layer), layer.transform, canvas);
    if (stages.plane || stages.continuous) return std::nullopt;
    const uint32_t fine = fineness_of(layer);
    const PixelRect drawn = in_texels(whole_area(measure_layer_node(layer)), {1.0 / fine, 1.0 / fine});
    if (stages.effects.empty() && !is_far_larger(drawn, canvas)) return std::nullopt;
    if (stages.adjustment) return touched_part(canvas, layer);
    const auto seen = layer_screen_rect(canvas, layer.transform);
    if (!seen) return std::nullopt;
    const auto wide = moves ? round_up(*seen, step_of_moving / fine) : std::nullopt;
    return wide && std::max(wide->width, wide->height) <= max_side_of_moving / fine
               ? wide
               : round_up(*seen, step / fine);
}

EffectRegions plan_effect_regions(const Stages& stages, const std::optional<PixelRect>& seen) {
    EffectRegions regions{seen, std::vector<std::optional<PixelRect>>(stages.effects.size()), seen};
    for (size_t i = stages.effects.size(); i-- > 0;) {
        regions.outputs[i] = regions.input;
        if (regions.input) regions.input = input_region(*stages.effects[i], *regions.input);
    }
    return regions;
}

PixelRect input_of_stages(const Stages& stages, const EffectRegions& regions, const PixelRect& content,
                          int64_t reach) {
    const bool fixed = stages.plane && !stages.plane->view;  // its projection is for the whole picture
    if (fits_texture(content) || fixed || !regions.input) return content;
    return irect_intersection(irect_outset(*regions.input, reach, reach, reach, reach).value_or(content),
                              content);
}

uint32_t texel_for(const PixelRect& area) {
    constexpr uint32_t side = 4096;  // such pictures take much memory, and are hardly ever seen so large
    return fits_texture(area) ? 1 : (std::max(area.width, area.height) + side - 1) / side;
}

uint32_t texel_for(const Stages& stages, const EffectRegions& regions, const PixelRect& input) {
    PixelRect largest = input;
    if (!stages.adjustment && !stages.effects.empty())
        if (const auto reach = reach_of_effects(stages, input)) {
            const auto needed = regions.seen ? irect_union(*regions.seen, input) : reach;
            largest = irect_intersection(*reach, needed.value_or(*reach));
        }
    return texel_for(largest);
}

PixelRect in_texels(const PixelRect& area, Point texel) {
    if (texel == Point{1, 1}) return area;
    const double left = std::floor(area.x / texel.x), top = std::floor(area.y / texel.y);
    return {int32_t(left), int32_t(top), uint32_t(std::ceil(area.right() / texel.x) - left),
            uint32_t(std::ceil(area.bottom() / texel.y) - top)};
}

bool covers_region(const std::optional<PixelRect>& drawn, const std::optional<PixelRect>& wanted) {
    return !drawn || (wanted && irect_intersection(*drawn, *wanted) == *wanted);
}

}  // namespace stage
