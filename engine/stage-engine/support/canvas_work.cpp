/*
 * Sums up as a set of flags what a layer does to its picture and to the canvas. find_canvas_work
 * copies the layer's effects to nodes with their fixed values, lets prune_effect_graph choose
 * among them, and takes the flags from that result, the masks and the layer's own fields.
 */
#include "stage-engine/support/canvas_work.h"

#include <algorithm>

#include "stage-engine/scene/effects/effect_graph.h"

namespace stage {
namespace {

// Fixed values are enough to tell which effects run, as the properties that connect effects never have keys.
std::vector<PartNode> fixed_effects(const DocLayer& layer) {
    std::vector<PartNode> nodes;
    const auto effects = layer.parts.find(PartList::Effects);
    if (effects == layer.parts.end()) return nodes;
    for (const Part& part : effects->second)
        nodes.push_back({part.id, part.kind, part.enabled, part.props, {}});
    return nodes;
}

// An effect of unknown kind counts as not reading the backdrop.
bool reads_backdrop(const PartNode* effect) {
    const EffectDef* def = find_effect_def(effect->kind);
    return def && part_wants_backdrop(*def, *effect);
}

}  // namespace

CanvasWork find_canvas_work(const DocLayer& layer) {
    const std::vector<PartNode> nodes = fixed_effects(layer);
    const std::vector<const PartNode*> effects = prune_effect_graph(nodes);
    const auto masks = layer.parts.find(PartList::Masks);
    // Disabled masks don't count, and a layer without a mask list isn't masked.
    const bool is_masked = masks != layer.parts.end() && std::ranges::any_of(masks->second, &Part::enabled);
    return {.adjusts = layer.adjustment,
            .reads_backdrop = std::ranges::any_of(effects, reads_backdrop),
            .stands_in_space = layer.transform_3d.has_value(),
            .is_cut = layer.mask || !layer.clips.empty(),
            .is_continuous = layer.continuous_raster,
            .blends = layer.blend != BlendMode::Normal,
            .changes_picture = is_masked || !effects.empty()};
}

}  // namespace stage
