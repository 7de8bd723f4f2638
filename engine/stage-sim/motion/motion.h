// How particles come into being and move.
#pragma once

#include "stage-sim/setup/config.h"

namespace stage {

struct ParticleState {
    Rgba color = {1, 1, 1, 1};
    uint64_t id = 0;  // counts every particle that the system emitted
    double lifetime = 0;
    Vec3 position, velocity;
    uint32_t birth_step = 0;
    bool operator==(const ParticleState&) const = default;
};

using SharedSimConfig = std::shared_ptr<const ParticleSystemConfig>;

// Adds `count` particles that are born at the step, and counts them. The limit is tested before anything is
// added.
Result<void, SimError> spawn_particles(std::vector<ParticleState>& particles, uint64_t& emitted,
                                       const ParticleSystemConfig& config, uint32_t step, uint64_t count);

// Moves the particles from `step` on, by one step for each configuration, and removes those whose life ends.
// Particles born on the way join at their own step. No particle sees another, so each runs all steps at once.
Result<void, SimError> integrate_particles(std::vector<ParticleState>& particles, uint32_t step,
                                           const std::vector<SharedSimConfig>& configs);

}  // namespace stage
