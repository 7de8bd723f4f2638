// Random numbers that only depend on the key, so that a simulation can start anywhere.
#pragma once

#include <cstdint>

namespace stage {

// Separate streams of random numbers. No number is ever used twice for the same key.
enum class SimStream : uint64_t {
    First,  // position in the emitter, phases of the turbulence, raindrops
    Second,
    Third,
    Azimuth,
    Speed,
    RaindropRadius = 3,
    ScatterX = 16,
    ScatterY,
    ScatterZ,
    Wobble,
    Size,
    StarPulse,
};

inline uint64_t particle_key(uint32_t seed, uint32_t birth_step, uint64_t id) {
    return (uint64_t(seed) << 32 | birth_step) ^ id * 0x9e3779b97f4a7c15;
}
inline uint64_t system_key(uint32_t seed) {
    return uint64_t(seed) << 32;
}

// Evenly distributed from 0 to 1, excluding 1.
inline double sim_random(uint64_t key, SimStream stream) {
    uint64_t z = key ^ uint64_t(stream) * 0xd1b54a32d192ed03;
    z = (z ^ z >> 30) * 0xbf58476d1ce4e5b9;
    z = (z ^ z >> 27) * 0x94d049bb133111eb;
    return double((z ^ z >> 31) >> 11) * 0x1p-53;
}

}  // namespace stage
