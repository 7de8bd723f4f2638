// A particle system over time.
#pragma once

#include <functional>
#include <map>

#include "stage-sim/sample.h"

namespace stage {

// The configuration at a time in seconds.
using ConfigAt = std::function<Result<SharedSimConfig, SimError>(double time)>;

// A ConfigAt that tests each configuration, and says of a failure that it happened while sampling.
ConfigAt checked_config_at(std::function<Result<SharedSimConfig, std::string>(double time)> config_at);

struct ParticleSnapshot {
    std::vector<ParticleState> particles;
    uint64_t emitted = 0;
    double carry = 0;  // what the rate has left over, in particles × steps a second
};

struct ParticleSystemState {
    uint32_t live_step = 0;
    std::optional<ParticleSnapshot> live;  // none before the first run and after a failure
    uint64_t cache_key = 0;
    std::map<uint32_t, ParticleSnapshot> snapshots;
    uint64_t snapshot_bytes = 0;
};

// The particles at a step. The way there doesn't matter: forward, back or at once, the frame is the same to
// the last bit. Another key says that the configurations have changed.
Result<ParticleFrame, SimError> step_particle_system(ParticleSystemState& state, uint64_t cache_key,
                                                     uint32_t step, const ConfigAt& config_at);

}  // namespace stage
