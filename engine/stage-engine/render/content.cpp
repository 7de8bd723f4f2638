// Each kind of content as a picture.
#include <algorithm>

#include "base/match.h"
#include "stage-engine/composition.h"
#include "stage-engine/render/stages.h"
#include "stage-engine/render/vector.h"
#include "stage-engine/scene/compare.h"
#include "stage-engine/scene/effect_nodes.h"
#include "stage-engine/scene/stages.h"

namespace stage {
namespace {

LayerCache& inner_cache(LayerSlot& slot) {
    if (!slot.inner) slot.inner = std::make_unique<LayerCache>();
    return *slot.inner;
}

}  // namespace

Result<DrawnLayer, EngineError> draw_content(FrameRenderer& renderer, const LayerContent& content,
                                             uint32_t depth, LayerSlot& slot) {
    using Drawn = Result<DrawnLayer, EngineError>;
    return match(
        content.kind,
        [&](const VectorContent& c) -> Drawn { return paint_vectors(renderer, c.width, c.height, c.items); },
        [&](const PaintContent& c) -> Drawn {
            return DrawnLayer{TRY(render_fill(renderer.compositor, c.width, c.height, c.fill, false))};
        },
        [&](const GroupContent& c) -> Drawn {
            const LayerCanvas canvas{.width = c.width, .height = c.height, .depth = depth + 1};
            return DrawnLayer{TRY(render_layer_group(renderer, canvas, c.layers, inner_cache(slot)))};
        },
        [&](const CompositionContent& c) -> Drawn {
            const DrawList items = TRY(evaluate_vector_content(renderer, *c.composition, depth));
            return paint_vectors(renderer, c.width, c.height, items);
        },
        [&](const CloudContent& c) -> Drawn {
            return DrawnLayer{TRY(render_cloud(*TRY(cloud_renderer(renderer)), *c.scene))};
        },
        [&](const StagedContent&) -> Drawn {
            const FrameSize size = measure_layer_node(content);
            const LayerCanvas canvas{.width = size.width, .height = size.height, .depth = depth + 1};
            const SceneLayer layer{.content = std::make_shared<const LayerContent>(content)};
            return run_layer_stages(renderer, canvas, layer, {}, {}, inner_cache(slot));
        },
        [](const PictureContent& c) -> Drawn { return DrawnLayer{c.picture}; });
}

Result<DrawnLayer, EngineError> draw_layer(FrameRenderer& renderer, const LayerCanvas& canvas,
                                           const SceneLayer& layer, const Picture& below, LayerSlot& slot) {
    const Stages& stages = stages_of(*layer.content);
    const uint64_t moment = layer_varies_in_time(*layer.content) ? uint64_t(renderer.frame.frame) : 0;
    const bool placed = stages.continuous || !stages.mattes.empty() || stages.plane;
    const bool same = slot.layer.content && !below && slot.moment == moment &&
                      (!placed || slot.layer.transform == layer.transform) &&
                      compare_layer_samples({.content = slot.layer.content}, {.content = layer.content});
    const auto seen = [&](bool moves) {
        return seen_of_effects({canvas.width, canvas.height}, layer, moves);
    };
    if (!same || !covers_region(slot.drawn.region, seen(false))) {
        slot.layer = {};
        slot.drawn = {};
        slot.drawn = TRY(std::holds_alternative<StagedContent>(layer.content->kind)
                             ? run_layer_stages(renderer, canvas, layer, below, seen(same), inner_cache(slot))
                             : draw_content(renderer, *layer.content, canvas.depth, slot));
        slot.moment = moment;
    }
    slot.layer = layer;
    return slot.drawn;
}

bool layer_varies_in_time(const LayerContent& content) {
    const auto varies = [](const SceneLayer& layer) {
        return layer.blend == BlendMode::DancingDissolve || layer_varies_in_time(*layer.content);
    };
    return match(
        content.kind, [&](const GroupContent& c) { return std::ranges::any_of(c.layers, varies); },
        [&](const CompositionContent& c) {
            return std::ranges::any_of(c.composition->artboards, [&](const auto& artboard) {
                return std::ranges::any_of(artboard.second.layers, varies);
            });
        },
        [&](const StagedContent& c) {
            const auto node_varies = [&](const auto& node) {
                return time_driven(*node) || std::ranges::any_of(layer_inputs(*node), [&](const auto& input) {
                           return input.layer && varies(*input.layer);
                       });
            };
            return layer_varies_in_time(*c.inner) || std::ranges::any_of(c.stages.effects, node_varies) ||
                   std::ranges::any_of(c.stages.mattes,
                                       [&](const LayerMatte& matte) { return varies(matte.layer); });
        },
        [](const auto&) { return false; });
}

}  // namespace stage
