// Random numbers for selectors.
#pragma once

#include <cstdint>

namespace stage {

// One step of SplitMix64.
constexpr uint64_t mix_bits(uint64_t state) {
    uint64_t z = state + 0x9E3779B97F4A7C15;
    z = (z ^ (z >> 30)) * 0xBF58476D1CE4E5B9;
    z = (z ^ (z >> 27)) * 0x94D049BB133111EB;
    return z ^ (z >> 31);
}

}  // namespace stage
