// Builds a simulation from the parts of a layer, evaluated at one moment.
#pragma once

#include <functional>

#include "stage-sim/motion/mercury.h"
#include "stage-sim/motion/rigid.h"
#include "stage-sim/motion/water.h"
#include "stage-sim/picture.h"
#include "stage-sim/pieces.h"

namespace stage {

struct SimContext {
    std::optional<CameraSpec> view;  // unset if flat
    // Returns the picture of a layer, given its ID.
    std::function<Result<LinearPicture, SimError>(std::string_view layer)> picture;
    uint32_t width = 0, height = 0;  // of the canvas
    double time = 0;
};

struct ParticlesConfig {
    std::shared_ptr<const ParticleSystemConfig> system;
    std::optional<std::string> look_layer;  // the layer whose picture the particles show
    std::optional<MercuryLook> mercury;
};

using SimConfig =
    std::variant<ShatterConfig, CardsConfig, ParticlesConfig, HairConfig, WaveConfig, RigidWorldConfig>;

// Returns nothing if the part is disabled.
Result<std::optional<SimConfig>, SimError> build_sim_config(const SimContext& context, const PartNode& part);

// For sim_particles and all presets, whether or not they are enabled.
Result<ParticlesConfig, SimError> build_particles(const SimContext& context, const PartNode& part);

}  // namespace stage
