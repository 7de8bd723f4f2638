// Computes a layer's particles at a given time.
#pragma once

#include "stage-engine/scene/content.h"
#include "stage-engine/scene/effects/effect_nodes.h"

namespace stage {

// Continues the simulation kept for the layer up to the current step and wraps its particles in a
// node. `part` must come from the layer's own list of effects.
Result<std::shared_ptr<const EffectNode>, EngineError> build_particle_node(const LayerScope& scope,
                                                                           const CheckedLayer& layer,
                                                                           const PartNode& part,
                                                                           FrameSize canvas);

}  // namespace stage
