// The visible state of a particle system: its particles at one step, and how they look.
#pragma once

#include <span>

#include "stage-sim/motion/motion.h"

namespace stage {

struct ParticleSample {
    Rgba color;
    uint64_t id = 0;
    Vec3 position, velocity;
    double size = 0;   // diameter
    double angle = 0;  // degrees
    bool operator==(const ParticleSample&) const = default;
};

struct ParticleFrame {
    std::optional<CameraSpec> view;  // unset if flat
    std::vector<ParticleSample> samples;
    ParticleLook look;
    bool additive = false;
    bool operator==(const ParticleFrame&) const = default;
};

// If `ballistic`, the particles are given as they were emitted, and only gravity and wind have moved them
// since.
Result<ParticleFrame, SimError> sample_particles(std::span<const ParticleState> particles,
                                                 const ParticleSystemConfig& config, uint32_t step,
                                                 bool ballistic);

}  // namespace stage
