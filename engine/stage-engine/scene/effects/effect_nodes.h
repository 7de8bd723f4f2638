// A layer's effects in the form in which the compositor runs them, one after another.
#pragma once

#include "stage-engine/scene/node.h"
#include "stage-fx/shared/surface.h"
#include "stage-kinds/effects.h"
#include "stage-sim/motion/mercury.h"

namespace stage {

constexpr size_t max_layer_effects = 64;

// An effect from the catalogue, or a material.
struct EffectPass {
    const EffectDef* def = nullptr;
    PartNode node;
    std::optional<Affine> grid = {};  // see EffectParams
};

struct SurfacePass {
    SurfaceFilter filter;
};

// True if the particles show pieces of a layer's picture.
bool is_textured(const ParticleLook& look);

// The picture of another layer that an effect reads, or nothing if that layer doesn't show.
struct EffectInput {
    std::string name;
    std::optional<SceneLayer> layer;
};

// The particles of a simulation, drawn on a canvas of their own instead of the layer's picture.
struct ParticlePass {
    uint32_t width = 0, height = 0;
    uint32_t texel = 1;  // how many of the layer's pixels each covers on each side
    std::shared_ptr<const ParticleFrame> frame;
    std::optional<MercuryLook> mercury = {};
    std::vector<EffectInput> inputs = {};  // contains "texture" if the particles show a layer
};

// Never changes. Scenes keep using the same object for as long as the effect stays the same.
struct EffectNode {
    std::variant<EffectPass, SurfacePass, ParticlePass> kind;
};

// How nodes are connected: each runs on the result of the one before it, unless it names another.
struct EffectKeys {
    std::string_view node_key;  // the name of its own result
    std::string_view input_a, input_b;
};
EffectKeys input_keys(const EffectNode& node);
EffectKeys part_effect_keys(const PartNode& part);

// True if it reads the picture behind the layer.
bool wants_backdrop(const EffectNode& node);
bool part_wants_backdrop(const EffectDef& def, const PartNode& part);
// True if it changes over time while its settings stay the same.
bool time_driven(const EffectNode& node);
// True if it also reads the layer's picture as it was before all effects.
bool keeps_original(const EffectNode& node);
std::span<const EffectInput> layer_inputs(const EffectNode& node);
// A disabled effect can still be connected to others: it passes its input on.
bool is_enabled(const EffectNode& node);

}  // namespace stage
