// Runs a particle system over time.
#pragma once

#include <functional>
#include <map>

#include "stage-sim/sample.h"

namespace stage {

// Returns the configuration at a time in seconds.
using ConfigAt = std::function<Result<SharedSimConfig, SimError>(double time)>;

// Wraps a function so that each configuration is checked, and errors say that they occurred while sampling.
ConfigAt checked_config_at(std::function<Result<SharedSimConfig, std::string>(double time)> config_at);

struct ParticleSnapshot {
    std::vector<ParticleState> particles;
    uint64_t emitted = 0;
    double carry = 0;  // the remainder from the emission rate, in particles × steps per second
};

struct ParticleSystemState {
    uint32_t live_step = 0;
    std::optional<ParticleSnapshot> live;  // empty before the first run and after an error
    uint64_t cache_key = 0;
    std::map<uint32_t, ParticleSnapshot> snapshots;
    uint64_t snapshot_bytes = 0;
};

// Returns the particles at a step. Frames are identical to the last bit, whether one gets there forwards,
// backwards or in a single jump. A different key means that the configurations have changed.
Result<ParticleFrame, SimError> step_particle_system(ParticleSystemState& state, uint64_t cache_key,
                                                     uint32_t step, const ConfigAt& config_at);

}  // namespace stage
