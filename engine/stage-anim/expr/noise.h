// Random numbers that depend only on their arguments.
#pragma once

#include <cstdint>

namespace stage {

// Evenly distributed from 0 to 1, excluding 1.
double hash_unit(uint64_t value, uint64_t word, uint64_t seed);

// A smooth curve between -1 and 1 that is 0 at every whole x.
double gradient_noise(uint64_t seed, uint64_t word, double x);

}  // namespace stage
