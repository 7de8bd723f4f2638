/*
 * Decides which of a layer's effects have to run and builds a node for each. prune_effect_graph
 * cuts the list at its output, notes how the parts are connected, and walks back from the last one
 * to mark what it depends on. build_effect_nodes takes the remaining parts in order, reuses the
 * stored node of an effect that hasn't changed, and builds particle nodes for kinds without an
 * effect definition.
 */
#include "stage-engine/scene/effects/effect_graph.h"

#include <algorithm>

#include "stage-engine/scene/effects/simulate.h"

namespace stage {

namespace {

constexpr std::string_view no_input = ":none", layer_picture = "source";

// Only the first part with an output route matters: either the graph ends there, or it isn't run at all.
std::span<const PartNode> cut_at_output(std::span<const PartNode> parts) {
    for (size_t i = 0; i < parts.size(); ++i) {
        const std::string_view route = part_prop_text(parts[i], "output_route").value_or("");
        // With "here" on the third part, the first three remain; with any other route, none do.
        if (!route.empty()) return parts.first(route == "here" ? i + 1 : 0);
    }
    return parts;
}

}  // namespace

std::vector<const PartNode*> prune_effect_graph(std::span<const PartNode> parts) {
    parts = cut_at_output(parts);
    std::vector<EffectKeys> wires;
    std::map<std::string_view, size_t> names;
    for (const PartNode& part : parts) {
        wires.push_back(part_effect_keys(part));
        // If several parts share a name, the last one gets it. Parts without a name aren't
        // entered, so an empty input never matches.
        if (!wires.back().node_key.empty()) names[wires.back().node_key] = wires.size() - 1;
    }
    std::vector<bool> needed(parts.size());
    // The last part produces the result, so the search starts from it.
    if (!needed.empty()) needed.back() = true;
    // Names that no part has are ignored, and "source" means the layer's picture even if a part is
    // called that.
    const auto need = [&](std::string_view name) {
        const auto found = names.find(name);
        if (name != layer_picture && found != names.end()) needed[found->second] = true;
    };
    // Goes backwards so that a part is looked at after the later parts that may need it.
    for (size_t i = parts.size(); i-- > 0;) {
        if (!needed[i]) continue;
        const EffectKeys& wire = wires[i];
        // One needed part with an input of ":none" empties the whole graph, not just its own
        // branch.
        if (wire.input_a == no_input || wire.input_b == no_input) return {};
        // Without a named first input, a part reads the result of the one before it.
        if (!wire.input_a.empty())
            need(wire.input_a);
        else if (i > 0)
            needed[i - 1] = true;
        need(wire.input_b);
    }
    std::vector<const PartNode*> kept;
    for (size_t i = 0; i < parts.size(); ++i) {
        // Even when disabled, a connected effect may pass a picture on to others.
        const bool is_wired = !wires[i].node_key.empty() || !wires[i].input_a.empty();
        if (needed[i] && (parts[i].enabled || is_wired)) kept.push_back(&parts[i]);
    }
    return kept;
}

Result<EffectNodes, EngineError> build_effect_nodes(const LayerScope& scope, const CheckedLayer& layer,
                                                    std::span<const PartNode> parts, FrameSize canvas) {
    EffectNodes nodes;
    // Kept in the document's caches by layer and part id, so nodes last from one call to the next.
    auto& kept = scope.document.caches.layers[layer.layer->id].effects;
    for (const PartNode* part : prune_effect_graph(parts)) {
        const EffectDef* def = find_effect_def(part->kind);
        if (!def) {
            nodes.push_back(TRY(build_particle_node(scope, layer, *part, canvas)));
            continue;
        }
        std::shared_ptr<const EffectNode>& last = kept[part->id];
        const auto* pass = last ? std::get_if<EffectPass>(&last->kind) : nullptr;
        // A changed effect gets a new object and the old one isn't modified, because earlier
        // scenes may still share it.
        if (!pass || pass->node != *part)
            last = std::make_shared<const EffectNode>(EffectPass{.def = def, .node = *part});
        nodes.push_back(last);
    }
    return nodes;
}

}  // namespace stage
