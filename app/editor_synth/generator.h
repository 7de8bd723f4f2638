// Random numbers that are the same each time, so that sounds are reproducible.
#pragma once

#include <cstdint>

namespace app {

struct NoiseGenerator {
    uint32_t state;  // must start with an odd number

    uint32_t next() {
        state ^= state << 13;
        state ^= state >> 17;
        return state ^= state << 5;
    }
    float value() { return float(int32_t(next())) * 0x1p-31f; }  // -1 to 1
    float uniform() { return value() * 0.5f + 0.5f; }            // 0 to 1
};

// Neighbouring numbers get very different seeds.
constexpr uint32_t noise_seed(uint32_t number, uint32_t offset = 0) {
    return (number * 0x9E3779B9u + offset) | 1;
}

}  // namespace app
