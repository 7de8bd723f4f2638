// What is drawn of a particle system: its particles with their look at one step.
#pragma once

#include <span>

#include "stage-sim/motion/motion.h"

namespace stage {

struct ParticleSample {
    Rgba color;
    uint64_t id = 0;
    Vec3 position, velocity;
    double size = 0;   // its diameter
    double angle = 0;  // degrees
    bool operator==(const ParticleSample&) const = default;
};

struct ParticleFrame {
    std::optional<CameraSpec> view;  // none: flat
    std::vector<ParticleSample> samples;
    ParticleLook look;
    bool additive = false;
    bool operator==(const ParticleFrame&) const = default;
};

// Ballistic: the particles are as they were emitted, and only gravity and wind have moved them since.
Result<ParticleFrame, SimError> sample_particles(std::span<const ParticleState> particles,
                                                 const ParticleSystemConfig& config, uint32_t step,
                                                 bool ballistic);

}  // namespace stage
