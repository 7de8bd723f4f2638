// Draws the particles of a layer.
#pragma once

#include "stage-3d/renderer.h"
#include "stage-engine/error.h"
#include "stage-engine/scene/effects/effect_nodes.h"
#include "stage-gpu/canvas/compositor.h"

namespace stage {

// A picture of the pass's size, in the working format. `texture`: of the layer that the particles show; none
// when that layer doesn't show itself.
Result<Picture, EngineError> run_particle_pass(CloudRenderer& renderer, const Compositor& compositor,
                                               const ParticlePass& pass, const Picture& texture = {});

}  // namespace stage
