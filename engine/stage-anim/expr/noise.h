// Random numbers that depend on nothing but their arguments.
#pragma once

#include <cstdint>

namespace stage {

// Evenly spread in 0 to 1, without 1.
double hash_unit(uint64_t value, uint64_t word, uint64_t seed);

// A smooth curve within -1 to 1 that passes through 0 at every whole x.
double gradient_noise(uint64_t seed, uint64_t word, double x);

}  // namespace stage
