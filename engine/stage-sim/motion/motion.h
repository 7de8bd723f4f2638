// Emits and moves particles.
#pragma once

#include "stage-sim/setup/config.h"

namespace stage {

struct ParticleState {
    Rgba color = {1, 1, 1, 1};
    uint64_t id = 0;  // numbers all particles that the system has emitted
    double lifetime = 0;
    Vec3 position, velocity;
    uint32_t birth_step = 0;
    bool operator==(const ParticleState&) const = default;
};

using SharedSimConfig = std::shared_ptr<const ParticleSystemConfig>;

// Adds `count` particles that are born at this step, and counts them. The limit is checked before any are
// added.
Result<void, SimError> spawn_particles(std::vector<ParticleState>& particles, uint64_t& emitted,
                                       const ParticleSystemConfig& config, uint32_t step, uint64_t count);

// Moves the particles by one step for each configuration, starting at `step`, and removes those whose life
// ends. Particles born in the meantime join at their own step. Particles don't affect each other, so each of
// them takes all its steps at once.
Result<void, SimError> integrate_particles(std::vector<ParticleState>& particles, uint32_t step,
                                           const std::vector<SharedSimConfig>& configs);

}  // namespace stage
