// Draws the particles of a layer.
#pragma once

#include "stage-3d/renderer.h"
#include "stage-engine/error.h"
#include "stage-engine/scene/effects/effect_nodes.h"
#include "stage-gpu/canvas/compositor.h"

namespace stage {

// Returns a picture of the pass's size in the working format. `texture` is the layer shown by the particles,
// or null if that layer doesn't show.
Result<Picture, EngineError> run_particle_pass(CloudRenderer& renderer, const Compositor& compositor,
                                               const ParticlePass& pass, const Picture& texture = {});

}  // namespace stage
