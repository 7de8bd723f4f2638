/*
 * Answers questions about effect nodes: how they are connected, what they read, and whether they
 * are enabled or change with time. A node holds one of three kinds of pass, and most answers come
 * from the settings of an EffectPass, with a fixed answer for the other kinds.
 */
#include "stage-engine/scene/effects/effect_nodes.h"

namespace stage {

namespace {

// Null for surface and particle passes, so callers must check it before use.
const EffectPass* effect_of(const EffectNode& node) {
    return std::get_if<EffectPass>(&node.kind);
}

// Returns "" if there is no such text.
std::string_view text_of(const PartNode& part, std::string_view name) {
    return part_prop_text(part, name).value_or("");
}

}  // namespace

bool is_textured(const ParticleLook& look) {
    return look.kind == ParticleLook::Kind::Fragment || look.kind == ParticleLook::Kind::Layer;
}

// The keys are views of the part's own texts, so the part must outlive them.
EffectKeys part_effect_keys(const PartNode& part) {
    return {text_of(part, "node_key"), text_of(part, "input_a"), text_of(part, "input_b")};
}

// Surface and particle passes have empty keys: they run on the result before them, and no other
// node can name theirs.
EffectKeys input_keys(const EffectNode& node) {
    const EffectPass* effect = effect_of(node);
    return effect ? part_effect_keys(effect->node) : EffectKeys();
}

bool wants_backdrop(const EffectNode& node) {
    if (const auto* surface = std::get_if<SurfacePass>(&node.kind)) return wants_backdrop(surface->filter);
    const EffectPass* effect = effect_of(node);
    return effect && part_wants_backdrop(*effect->def, effect->node);
}
// A second input replaces the picture behind the layer.
bool part_wants_backdrop(const EffectDef& def, const PartNode& part) {
    return def.reads_backdrop && text_of(part, "input_b").empty();
}

bool time_driven(const EffectNode& node) {
    const EffectPass* effect = effect_of(node);
    return effect && effect->def->varies_with_time;
}

bool keeps_original(const EffectNode& node) {
    const EffectPass* effect = effect_of(node);
    return effect && text_of(effect->node, "source") == "original";
}

// The span points into the node and is valid only as long as the node is.
std::span<const EffectInput> layer_inputs(const EffectNode& node) {
    const auto* particles = std::get_if<ParticlePass>(&node.kind);
    return particles ? std::span<const EffectInput>(particles->inputs) : std::span<const EffectInput>();
}

bool is_enabled(const EffectNode& node) {
    const EffectPass* effect = effect_of(node);
    // Surface and particle passes have no switch and always count as enabled.
    return !effect || effect->node.enabled;
}

}  // namespace stage
