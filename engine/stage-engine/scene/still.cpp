/*
 * Keeps the evaluated node of a layer that looks the same at all times, so that later frames can
 * reuse it. keep_still_layer stores a result only if nothing in the layer, its groups or its
 * effects moves, along with the inputs it was made from. find_still_layer hands it out again only
 * while those inputs are unchanged. Both work on the layer cache of the document, and lookups mark
 * entries with the current moment as last used.
 */
#include "stage-engine/scene/still.h"

#include <algorithm>

#include "stage-engine/scene/effects/effect_nodes.h"

namespace stage {

namespace {

// A preview can change a layer without changing the document, so previewed layers are neither
// stored nor served from the cache.
bool is_previewed(const PreparedDocument& document, const LayerEntry& entry) {
    return document.preview_overrides.contains(entry.layer->layer->id) ||
           (entry.groups && entry.groups->previewed);
}

// The picture of a layer that shows a still, or null for other layers.
ContentPtr shown_picture(PreparedDocument& document, const DocLayer& layer) {
    const auto* media = std::get_if<layer_kind::Media>(&layer.kind);
    if (!media) return nullptr;
    const auto found = document.caches.stills.find(media->media);
    if (found == document.caches.stills.end()) return nullptr;
    // Looking up the picture also marks it as used, so even a mere comparison counts as a use.
    found->second.used = document.caches.moment;
    return found->second.content;
}

GroupChainPtr chain_of(const LayerEntry& entry) {
    return entry.groups ? entry.groups->chain : nullptr;
}

// A list without a fixed value depends on time. Shapes need a second look, because a tree inside a
// fixed list can still vary.
bool has_still_parts(const CheckedPartLists& parts) {
    const auto found = parts.find(PartList::Shapes);
    return std::ranges::all_of(parts, [](const auto& list) { return list.second.fixed != nullptr; }) &&
           (found == parts.end() || std::ranges::none_of(found->second.trees, part_tree_varies));
}

// True for effects that move by themselves, and for particles.
bool has_moving_effects(const SceneLayer& node) {
    const auto* staged = std::get_if<StagedContent>(&node.content->kind);
    return staged && std::ranges::any_of(staged->stages.effects, [](const auto& effect) {
               return time_driven(*effect) || std::holds_alternative<ParticlePass>(effect->kind);
           });
}

// Media counts only if it shows a still. The node is needed because effects are judged as they
// were built; a layer that gave no node has none to check.
bool is_still(PreparedDocument& document, const LayerEntry& entry, const std::optional<SceneLayer>& node) {
    const DocLayer& layer = *entry.layer->layer;
    const LayerType type = layer_type(layer.kind);
    const bool draws_itself = type == LayerType::Shape || type == LayerType::Solid || type == LayerType::Text;
    return (draws_itself || shown_picture(document, layer)) && !layer.mask && layer.clips.empty() &&
           !entry.layer->has_channels() && !(entry.groups && entry.groups->moves) &&
           !(layer.transform_3d && !layer.transform_3d->channels.empty()) &&
           has_still_parts(entry.layer->parts) && !(node && has_moving_effects(*node));
}

}  // namespace

// The result points into the cache. A kept layer whose node is empty is still a hit, which differs
// from the null that asks for evaluation.
const StillLayer* find_still_layer(const LayerScope& scope, const LayerEntry& entry) {
    const auto memory = scope.document.caches.layers.find(entry.layer->layer->id);
    if (memory == scope.document.caches.layers.end()) return nullptr;
    memory->second.used = scope.document.caches.moment;
    if (!memory->second.still) return nullptr;
    const StillLayer& still = *memory->second.still;
    // Everything the node was built from has to match, including the settings, so a different
    // artboard size leads to a new evaluation.
    const bool holds = still.layer == entry.layer->layer && still.groups == chain_of(entry) &&
                       still.settings == scope.moment.settings && !is_previewed(scope.document, entry) &&
                       still.picture == shown_picture(scope.document, *entry.layer->layer);
    return holds ? &still : nullptr;
}

void keep_still_layer(const LayerScope& scope, const LayerEntry& entry,
                      const std::optional<SceneLayer>& node) {
    if (is_previewed(scope.document, entry) || !is_still(scope.document, entry, node)) return;
    scope.document.caches.layers[entry.layer->layer->id].still =
        StillLayer{.layer = entry.layer->layer,
                   .groups = chain_of(entry),
                   .settings = scope.moment.settings,
                   .picture = shown_picture(scope.document, *entry.layer->layer),
                   .node = node};
}

}  // namespace stage
