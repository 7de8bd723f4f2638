/*
 * Walks the layers from the topmost down and drops each one that can't be seen, so that a layer is
 * judged against the opaque rectangles gathered from the layers above it. A layer is checked for
 * errors before it can be dropped. What remains is collected top first and turned round at the
 * end. All areas are in canvas pixels, with the right and bottom edges excluded.
 */
#include "stage-engine/render/cull.h"

#include <algorithm>
#include <cmath>

#include "stage-engine/scene/bounds.h"
#include "stage-engine/scene/stages.h"

namespace stage {
namespace {

// If more pieces than this are left, the layer counts as visible.
constexpr size_t max_pieces = 128;
// Each layer is compared with all opaque ones above it. Small ones hide little, so only the largest are used.
constexpr size_t max_opaque = 128;

// Additive strength must lie between 0 and 1 and needs normal blending unless it is 0. Adjustment
// layers are stricter and may not use any special blending at all. NaN fails both comparisons and
// is refused as well.
Result<void, EngineError> check_blending(const SceneLayer& layer, const Stages& stages) {
    const bool plain = layer.blend == BlendMode::Normal && layer.additive == 0 && layer.blend_seed == 0 &&
                       !layer.preserve_alpha;
    const bool strength = layer.additive == 0 || layer.blend == BlendMode::Normal;
    if (layer.additive >= 0 && layer.additive <= 1 && strength && (!stages.adjustment || plain)) return {};
    return invalid(refusal::blended_adjustment);
}

// Works out the inverse in double and tests each entry as a float. A zero determinant makes the
// factor infinite and is refused. So is a uniform scale of 1e-39, whose inverse of 1e39 is too
// large for a float.
bool has_finite_inverse(const Affine& m) {
    const double i = 1 / m.determinant();
    for (double v :
         {m.d * i, -m.b * i, -m.c * i, m.a * i, (m.c * m.f - m.d * m.e) * i, (m.b * m.e - m.a * m.f) * i})
        if (!std::isfinite(float(v))) return false;
    return true;
}

// Rounds outwards, but keeps an empty extent empty.
void round_outwards(double& low, double& high, double begin, double end) {
    // This must be read before either value changes. An extent from 3.5 to 3.5 becomes 4 and 3,
    // and the last clamp lifts the upper value to 4, so it stays empty instead of growing to a
    // pixel.
    const bool flat = low == high;
    low = flat ? std::ceil(low) : std::floor(low);
    high = flat ? std::floor(high) : std::ceil(high);
    low = std::clamp(low, begin, end);
    // Clamping from the new lower value keeps the extent from turning negative. On a canvas from 0
    // to 100, an extent from 120.2 to 130.5 ends as 100 to 100, which is empty.
    high = std::clamp(high, low, end);
}

Result<CanvasArea, EngineError> find_area(const SceneLayer& layer, const Stages& stages,
                                          const CanvasArea& canvas) {
    const auto [w, h] = measure_layer_node(layer);
    CanvasArea area{INFINITY, INFINITY, -INFINITY, -INFINITY};
    // With effects or a plane, the corners don't tell where pixels may land, so the whole canvas
    // is assumed. The checks below still apply, except that the box may be infinite.
    const bool everywhere = !stages.effects.empty() || stages.plane;
    for (const Point corner : {Point{0, 0}, {double(w), 0}, {0, double(h)}, {double(w), double(h)}}) {
        const Point at = layer.transform * corner;
        area = {std::min(area.x0, at.x), std::min(area.y0, at.y), std::max(area.x1, at.x),
                std::max(area.y1, at.y)};
    }
    // A sum is finite only if both ends are. If all corners are NaN, the box keeps its starting
    // infinities, whose sum is NaN, so that is caught too.
    const bool finite = std::isfinite(area.x0 + area.x1) && std::isfinite(area.y0 + area.y1);
    if (w == 0 || h == 0 || !(finite || everywhere) || !(layer.opacity >= 0 && layer.opacity <= 1) ||
        !has_finite_inverse(layer.transform))
        return invalid("레이어 크기, 변형 또는 불투명도가 잘못됐다");
    if (everywhere) return canvas;
    round_outwards(area.x0, area.x1, canvas.x0, canvas.x1);
    round_outwards(area.y0, area.y1, canvas.y0, canvas.y1);
    return area;
}

// Cuts the opaque rectangles out of the area, and checks whether anything is left.
bool is_covered(const CanvasArea& area, std::span<const CanvasArea> opaque) {
    std::vector<CanvasArea> left{area}, next;
    const auto common = [](const CanvasArea& a, const CanvasArea& b) {
        return CanvasArea{std::max(a.x0, b.x0), std::max(a.y0, b.y0), std::min(a.x1, b.x1),
                          std::min(a.y1, b.y1)};
    };
    for (const CanvasArea& o : opaque) {
        // Rectangles that miss the area can't cut any piece of it.
        if (common(area, o).empty()) continue;
        next.clear();
        for (const CanvasArea& p : left) {
            const CanvasArea cut = common(p, o);
            if (cut.empty()) {
                next.push_back(p);
                continue;
            }
            // The strips above and below the cut take the full width, those beside it only its
            // height, so the pieces never overlap. A hole in the middle leaves four pieces, a cut
            // along one whole side leaves one.
            for (const CanvasArea& rest :
                 {CanvasArea{p.x0, p.y0, p.x1, cut.y0}, CanvasArea{p.x0, cut.y1, p.x1, p.y1},
                  CanvasArea{p.x0, cut.y0, cut.x0, cut.y1}, CanvasArea{cut.x1, cut.y0, p.x1, cut.y1}})
                if (!rest.empty()) next.push_back(rest);
        }
        std::swap(left, next);
        if (left.empty()) return true;
        // Giving up is harmless: the layer is drawn without need, but nothing visible is lost.
        if (left.size() > max_pieces) return false;
    }
    return false;
}

// Once the list is full, a larger area replaces the smallest one. Forgetting a rectangle only
// means that fewer layers are dropped.
void add_opaque(std::vector<CanvasArea>& opaque, const CanvasArea& area) {
    if (opaque.size() < max_opaque) return opaque.push_back(area);
    const auto size = [](const CanvasArea& a) { return (a.x1 - a.x0) * (a.y1 - a.y0); };
    CanvasArea& smallest = *std::ranges::min_element(opaque, {}, size);
    if (size(smallest) < size(area)) smallest = area;
}

// The layer may only be moved by whole pixels. If it began at x = 0.5, its area would be rounded
// out to 0 and claim a pixel that it covers only by half.
bool hides_what_is_below(const SceneLayer& layer) {
    const Affine& m = layer.transform;
    return layer.blend == BlendMode::Normal && layer.opacity == 1 && !layer.preserve_alpha &&
           layer.additive == 0 && m.a == 1 && m.b == 0 && m.c == 0 && m.d == 1 && m.e == std::floor(m.e) &&
           m.f == std::floor(m.f) && is_layer_opaque(*layer.content);
}

}  // namespace

Result<std::vector<VisibleLayer>, EngineError> cull_hidden_layers(const PixelRect& canvas,
                                                                  std::vector<SceneLayer> layers) {
    layers = TRY(order_layers_by_depth(std::move(layers)));
    const CanvasArea all{double(canvas.x), double(canvas.y), double(canvas.right()), double(canvas.bottom())};
    std::vector<VisibleLayer> visible;
    std::vector<CanvasArea> opaque;
    for (size_t i = layers.size(); i-- > 0;) {
        SceneLayer& layer = layers[i];
        const Stages& stages = stages_of(*layer.content);
        TRY(check_blending(layer, stages));
        const CanvasArea area = TRY(find_area(layer, stages, all));
        const auto covers = [&](const CanvasArea& o) { return o.contains(area); };
        // Stencils are exempt from all of these tests. For the others, the cheap tests come first,
        // and the cutting into pieces runs only if no single rectangle covers the area.
        if (!is_stencil(layer.blend) && (layer.opacity == 0 || area.empty() ||
                                         std::ranges::any_of(opaque, covers) || is_covered(area, opaque)))
            continue;
        // This layer may read pixels that are hidden where they lie, so the rectangles above it no
        // longer prove that a lower layer is useless. Its own area may still be added afterwards.
        if (reads_backdrop(stages)) opaque.clear();
        if (i > 0 && hides_what_is_below(layer)) add_opaque(opaque, area);
        // The layer is moved away here, so every test of it has to come before.
        visible.push_back({std::move(layer), area});
    }
    std::ranges::reverse(visible);
    return visible;
}

}  // namespace stage
