/*
 * Draws a list of layers, the lowest first, into one picture, and draws as little as possible
 * again. render_layer_group() first tries the complete picture of the last time, then a picture of
 * the lowest layers that stay the same, and finally leaves each remaining layer its own slot for
 * reuse. draw_layers() passes what is left to a CanvasBuilder, which gathers layers and composites
 * them in batches onto the canvas so far. The caller's LayerCache carries slots and pictures from
 * one call to the next, while the renderer holds the memory limits that all canvases share.
 */
#include "stage-engine/render/layers.h"
#include "stage-core/limits.h"

#include <algorithm>

#include "stage-engine/render/stages.h"
#include "stage-engine/scene/compare.h"
#include "stage-engine/scene/stages.h"
#include "stage-gpu/canvas/canvas.h"

namespace stage {
namespace {

// ---- Reusing earlier drawings

bool same_layer(const SceneLayer& a, const SceneLayer& b) {
    // Layers without a pick count as the same, so among themselves they are matched by order
    // alone.
    if (!a.pick || !b.pick) return !a.pick && !b.pick;
    return a.pick == b.pick || a.pick->layer == b.pick->layer;
}

// Each layer gets its old slot back, wherever that was: when a layer appears, the others mustn't lose theirs.
std::vector<LayerSlot> claim_slots(std::vector<LayerSlot> old, std::span<const VisibleLayer> layers) {
    std::vector<LayerSlot> slots(layers.size());
    // The search starts behind the slot claimed last, so an unchanged order needs one try per
    // layer. With A, B, C before and A, X, B, C now, X finds nothing and leaves `next` alone, and
    // B still matches at once.
    size_t next = 0;
    for (size_t i = 0; i < layers.size(); ++i) {
        for (size_t k = 0; k < old.size(); ++k) {
            LayerSlot& slot = old[(next + k) % old.size()];
            // Slots already claimed are empty and are skipped here, so no slot is given away
            // twice.
            if (!slot.layer.content || !same_layer(slot.layer, layers[i].layer)) continue;
            next = (next + k + 1) % old.size();
            slots[i] = std::exchange(slot, {});
            break;
        }
    }
    return slots;
}

// Returns how many layers from the bottom up are as before. It stops at the first change, because
// a picture of the lowest layers can't leave one out.
size_t count_unchanged(FrameRenderer& renderer, const LayerCache& cache, std::span<const VisibleLayer> layers,
                       uint64_t moment) {
    const size_t count = std::min(cache.slots.size(), layers.size());
    for (size_t i = 0; i < count; ++i) {
        const SceneLayer &before = cache.slots[i].layer, &now = layers[i].layer;
        if (!before.content || !compare_layer_samples(before, now)) return i;
        const bool moves =
            now.blend == BlendMode::DancingDissolve || layer_varies_in_time(renderer, now.content);
        // Such a layer looks different in each frame even if its values are equal. It only counts
        // as unchanged if the same frame is drawn again.
        if (moves && cache.moment != moment) return i;
    }
    return count;
}

// ---- Drawing onto the canvas

// Limits the pictures that wait to be drawn, counted over all unfinished canvases.
constexpr size_t max_waiting_bytes = 192 << 20;
// At 8 bytes per pixel, 1920 x 1080 takes 16588800 bytes, and the limit is 20971520.
constexpr size_t max_waiting_texture = 20 << 20;  // a full HD picture may wait

// Collects neighbouring layers that blend in the same way, so that they need a single pass.
class CanvasBuilder {
  public:
    // Keeps a reference to the canvas, which must outlive the builder.
    CanvasBuilder(FrameRenderer& renderer, const LayerCanvas& canvas, Picture below)
        : renderer_(renderer), canvas_(canvas), below_(std::move(below)) {}
    // If an error ends the drawing early, the layers still waiting must not count against the
    // other canvases forever.
    ~CanvasBuilder() { renderer_.waiting_bytes -= waiting_bytes_; }

    Result<void, EngineError> add(const SceneLayer& layer, const DrawnLayer& drawn) {
        const BlendContext blend{uint64_t(renderer_.frame.frame), layer.blend_seed, layer.additive,
                                 layer.preserve_alpha};
        if (!drawn.picture) return {};
        // One pass has a single blend context, so what waits is drawn before it changes. Blend
        // mode and opacity are stored per layer and may differ within a pass.
        if (!layers_.empty() && (blend.seed != blend_.seed || blend.strength != blend_.strength ||
                                 blend.preserve != blend_.preserve))
            TRY(draw());
        // Set only now, as draw() above still needs the context of the waiting layers.
        blend_ = blend;
        // The corner is counted in the drawing's own texels, so it is moved first and scaled
        // afterwards: with x = 10 and a texel of 2, it ends up at 20.
        const Affine moved = Affine::scale(drawn.texel.x, drawn.texel.y) *
                             Affine::translate({double(drawn.x), double(drawn.y)});
        const Affine corner = Affine::translate({-double(canvas_.area.x), -double(canvas_.area.y)});
        // A drawing on the canvas has the layer's transform in it already. Applying it again would
        // move it twice.
        layers_.push_back({.transform = corner * (drawn.on_canvas ? moved : layer.transform * moved),
                           .width = drawn.picture.width(),
                           .height = drawn.picture.height(),
                           .picture = drawn.picture,
                           .opacity = layer.opacity,
                           .blend = layer.blend});
        // Otherwise the textures of large pictures would pile up, along with the software driver's work.
        if (renderer_.gpu->software && drawn.picture.bytes() > max_waiting_texture)
            TRY(drawn.picture.pixels(*renderer_.gpu));
        waiting_bytes_ += drawn.picture.bytes();
        // Counted twice: the shared sum includes the canvases around this one, and the builder's
        // own sum tells how much of it to give back.
        renderer_.waiting_bytes += drawn.picture.bytes();
        if (renderer_.waiting_bytes > max_waiting_bytes) TRY(draw()).draw(*renderer_.gpu);
        return {};
    }

    Result<Picture, EngineError> draw() {
        // Without new layers the canvas below is returned as it is. If there is none either, an
        // empty pass still has to supply the background.
        if (layers_.empty() && below_) return below_;
        const PixelRect& area = canvas_.area;
        const CanvasSettings settings{.width = area.width,
                                      .height = area.height,
                                      .x = uint16_t(area.x),
                                      .y = uint16_t(area.y),
                                      .background = canvas_.background,
                                      .base = below_,
                                      .final_quality = renderer_.frame.final_quality,
                                      .blend = blend_};
        // The result is the base of the next pass, so draw() can be called at any point between
        // two layers without changing their order.
        below_ = TRY(composite_layer_onto_canvas(renderer_.compositor, settings, layers_));
        layers_.clear();
        renderer_.waiting_bytes -= std::exchange(waiting_bytes_, 0);
        return below_;
    }

    // Layers still waiting would end up on top of the new canvas, so they have to be drawn before.
    void replace(Picture canvas) { below_ = std::move(canvas); }

  private:
    FrameRenderer& renderer_;
    const LayerCanvas& canvas_;
    Picture below_;
    std::vector<CanvasLayer> layers_;
    size_t waiting_bytes_ = 0;
    BlendContext blend_;
};

Result<Picture, EngineError> draw_layers(FrameRenderer& renderer, const LayerCanvas& canvas, Picture below,
                                         std::span<const VisibleLayer> layers, std::span<LayerSlot> slots) {
    CanvasBuilder builder(renderer, canvas, std::move(below));
    for (size_t i = 0; i < layers.size(); ++i) {
        const SceneLayer& layer = layers[i].layer;
        const Stages& stages = stages_of(*layer.content);
        Picture behind;
        // Whatever lies below must be complete before this layer can read it, which ends the
        // current batch.
        if (reads_backdrop(stages)) behind = TRY(builder.draw());
        const DrawnLayer drawn = TRY(draw_layer(renderer, canvas, layer, behind, slots[i]));
        // The drawing of an adjustment layer is the new canvas itself, not something to blend onto
        // it.
        if (stages.adjustment)
            builder.replace(drawn.picture);
        else
            TRY(builder.add(layer, drawn));
    }
    Picture drawn = TRY(builder.draw());
    // The frame itself may be encoded while it is drawn. All other canvases are needed now.
    if (canvas.depth > 0) drawn.draw(*renderer.gpu);
    return drawn;
}

}  // namespace

Result<Picture, EngineError> render_layer_group(FrameRenderer& renderer, const LayerCanvas& canvas,
                                                std::vector<SceneLayer> layers, LayerCache& cache) {
    if (canvas.depth > max_nesting) return invalid("그림판 중첩이 너무 깊다");
    const std::vector<VisibleLayer> visible = TRY(cull_hidden_layers(canvas.area, std::move(layers)));
    // The pictures only fit the area they were drawn for. The slots are kept, as drawings of
    // single layers may still be of use.
    if (cache.canvas != canvas.area) cache = {.canvas = canvas.area, .slots = std::move(cache.slots)};

    StageGpu& gpu = *renderer.gpu;
    KeptDrawings& kept = renderer.kept;
    const uint64_t moment = uint64_t(renderer.frame.frame);
    // Compares by position with the old slots, so it has to come before claim_slots() moves them.
    const size_t unchanged = count_unchanged(renderer, cache, visible, moment);
    // Both sizes must match. If the top one of five layers disappears, all four that remain are
    // unchanged, but the old picture still shows the fifth.
    if (unchanged == visible.size() && unchanged == cache.slots.size())
        if (const DrawnLayer* all = kept.use(cache.all)) return all->picture;
    // Only layers that stayed the same twice in a row are worth keeping as one picture.
    const size_t still = std::min(unchanged, std::exchange(cache.unchanged, unchanged));
    // The picture contains the lowest `still_count` layers and is of no use as soon as one of them
    // has changed.
    const DrawnLayer* lowest = cache.still_count <= unchanged ? kept.use(cache.still) : nullptr;
    Picture below = lowest ? lowest->picture : Picture();
    if (!below) cache.still = {}, cache.still_count = 0;
    // Let go before drawing, so that the old picture needn't be kept beside the new one.
    cache.all = {};
    cache.slots = claim_slots(std::move(cache.slots), visible);

    const std::span shown(visible);
    const std::span slots(cache.slots);
    // Builds on the earlier picture and adds only the layers from `from` on. If 9 of 10 layers
    // stay the same twice in a row, they become one picture, and from then on only the tenth is
    // drawn. If all stay the same, `cache.all` will do.
    if (still > cache.still_count && still < visible.size()) {
        const size_t from = cache.still_count;
        below = TRY(draw_layers(renderer, canvas, below, shown.subspan(from, still - from),
                                slots.subspan(from, still - from)));
        cache.still = kept.keep(gpu, {below});
        cache.still_count = still;
    }
    // May have no layers left, for example when those above the still ones have disappeared. The
    // picture below is then the result.
    const Picture all = TRY(draw_layers(renderer, canvas, below, shown.subspan(cache.still_count),
                                        slots.subspan(cache.still_count)));
    cache.all = kept.keep(gpu, {all});
    // Set only after everything was drawn, as count_unchanged() takes it for the frame that the
    // slots belong to.
    cache.moment = moment;
    return all;
}

Result<Picture, EngineError> place_texture_on_canvas(FrameRenderer& renderer, const LayerCanvas& canvas,
                                                     const DrawnLayer& drawn, const Affine& transform) {
    // Starts without a canvas below, so the drawing lands on the background alone. If it is
    // already on the canvas, `transform` is ignored.
    CanvasBuilder builder(renderer, canvas, {});
    TRY(builder.add({.transform = transform}, drawn));
    return builder.draw();
}

}  // namespace stage
