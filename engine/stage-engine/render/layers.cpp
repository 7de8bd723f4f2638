#include "stage-engine/render/layers.h"

#include <algorithm>

#include "stage-engine/render/stages.h"
#include "stage-engine/scene/compare.h"
#include "stage-engine/scene/stages.h"
#include "stage-gpu/canvas/canvas.h"

namespace stage {
namespace {

constexpr uint32_t max_depth = 64;

// ---- What was drawn before

bool same_layer(const SceneLayer& a, const SceneLayer& b) {
    if (!a.pick || !b.pick) return !a.pick && !b.pick;
    return a.pick == b.pick || a.pick->layer == b.pick->layer;
}

// Each layer takes the slot that it had, wherever that stood: a layer that appears mustn't move all others.
std::vector<LayerSlot> claim_slots(std::vector<LayerSlot> old, std::span<const VisibleLayer> layers) {
    std::vector<LayerSlot> slots(layers.size());
    size_t next = 0;
    for (size_t i = 0; i < layers.size(); ++i) {
        for (size_t k = 0; k < old.size(); ++k) {
            LayerSlot& slot = old[(next + k) % old.size()];
            if (!slot.layer.content || !same_layer(slot.layer, layers[i].layer)) continue;
            next = (next + k + 1) % old.size();
            slots[i] = std::exchange(slot, {});
            break;
        }
    }
    return slots;
}

size_t count_unchanged(const LayerCache& cache, std::span<const VisibleLayer> layers, uint64_t moment) {
    const size_t count = std::min(cache.slots.size(), layers.size());
    for (size_t i = 0; i < count; ++i) {
        const SceneLayer &before = cache.slots[i].layer, &now = layers[i].layer;
        if (!before.content || !compare_layer_samples(before, now)) return i;
        const bool moves = now.blend == BlendMode::DancingDissolve || layer_varies_in_time(*now.content);
        if (moves && cache.moment != moment) return i;
    }
    return count;
}

// ---- Onto the canvas

// Collects neighbours that blend alike, so that they need one pass.
class CanvasBuilder {
  public:
    CanvasBuilder(FrameRenderer& renderer, const LayerCanvas& canvas, Picture below)
        : renderer_(renderer), canvas_(canvas), below_(std::move(below)) {}

    Result<void, EngineError> add(const SceneLayer& layer, const DrawnLayer& drawn) {
        const BlendContext blend{uint64_t(renderer_.frame.frame), layer.blend_seed, layer.additive,
                                 layer.preserve_alpha};
        if (!drawn.picture) return {};
        if (!layers_.empty() && (blend.seed != blend_.seed || blend.strength != blend_.strength ||
                                 blend.preserve != blend_.preserve))
            TRY(draw());
        blend_ = blend;
        const Affine moved = Affine::translate({double(drawn.x), double(drawn.y)});
        layers_.push_back({.transform = drawn.on_canvas ? moved : layer.transform * moved,
                           .width = drawn.picture.width(),
                           .height = drawn.picture.height(),
                           .picture = drawn.picture,
                           .opacity = layer.opacity,
                           .blend = layer.blend});
        return {};
    }

    Result<Picture, EngineError> draw() {
        if (layers_.empty() && below_) return below_;
        const CanvasSettings settings{.width = canvas_.width,
                                      .height = canvas_.height,
                                      .background = canvas_.background,
                                      .base = below_,
                                      .final_quality = renderer_.frame.final_quality,
                                      .blend = blend_};
        below_ = TRY(composite_layer_onto_canvas(renderer_.compositor, settings, layers_));
        layers_.clear();
        return below_;
    }

    void replace(Picture canvas) { below_ = std::move(canvas); }

  private:
    FrameRenderer& renderer_;
    const LayerCanvas& canvas_;
    Picture below_;
    std::vector<CanvasLayer> layers_;
    BlendContext blend_;
};

Result<Picture, EngineError> draw_layers(FrameRenderer& renderer, const LayerCanvas& canvas, Picture below,
                                         std::span<const VisibleLayer> layers, std::span<LayerSlot> slots) {
    CanvasBuilder builder(renderer, canvas, std::move(below));
    for (size_t i = 0; i < layers.size(); ++i) {
        const SceneLayer& layer = layers[i].layer;
        const Stages& stages = stages_of(*layer.content);
        Picture behind;
        if (reads_backdrop(stages)) behind = TRY(builder.draw());
        const DrawnLayer drawn = TRY(draw_layer(renderer, canvas, layer, behind, slots[i]));
        if (stages.adjustment)
            builder.replace(drawn.picture);
        else
            TRY(builder.add(layer, drawn));
    }
    return builder.draw();
}

}  // namespace

Result<Picture, EngineError> render_layer_group(FrameRenderer& renderer, const LayerCanvas& canvas,
                                                std::vector<SceneLayer> layers, LayerCache& cache) {
    if (canvas.depth > max_depth) return invalid("그림판 중첩이 너무 깊다");
    const std::vector<VisibleLayer> visible =
        TRY(cull_hidden_layers(canvas.width, canvas.height, std::move(layers)));
    const FrameSize size{canvas.width, canvas.height};
    if (cache.size != size) cache = {.size = size};

    const uint64_t moment = uint64_t(renderer.frame.frame);
    const size_t unchanged = count_unchanged(cache, visible, moment);
    if (cache.canvas && unchanged == visible.size() && unchanged == cache.slots.size()) return cache.canvas;
    // Only what stayed twice in a row is worth a picture of its own.
    const size_t still = std::min(unchanged, std::exchange(cache.unchanged, unchanged));
    if (cache.still_count > unchanged) cache.still = {}, cache.still_count = 0;
    cache.canvas = {};
    cache.slots = claim_slots(std::move(cache.slots), visible);

    const std::span all(visible);
    const std::span slots(cache.slots);
    if (still > cache.still_count && still < visible.size()) {
        const size_t from = cache.still_count;
        cache.still = TRY(draw_layers(renderer, canvas, cache.still, all.subspan(from, still - from),
                                      slots.subspan(from, still - from)));
        cache.still_count = still;
    }
    cache.canvas = TRY(draw_layers(renderer, canvas, cache.still, all.subspan(cache.still_count),
                                   slots.subspan(cache.still_count)));
    cache.moment = moment;
    return cache.canvas;
}

Result<Picture, EngineError> place_texture_on_canvas(FrameRenderer& renderer, FrameSize size,
                                                     const DrawnLayer& drawn, const Affine& transform,
                                                     Rgba background) {
    const LayerCanvas canvas{size.width, size.height, background};
    CanvasBuilder builder(renderer, canvas, {});
    TRY(builder.add({.transform = transform}, drawn));
    return builder.draw();
}

}  // namespace stage
