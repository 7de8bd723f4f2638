#include "stage-anim/expr/noise.h"

#include <cmath>

namespace stage {
namespace {

uint64_t split_mix(uint64_t z) {
    z += 0x9E3779B97F4A7C15;
    z = (z ^ z >> 30) * 0xBF58476D1CE4E5B9;
    z = (z ^ z >> 27) * 0x94D049BB133111EB;
    return z ^ z >> 31;
}

// Limits the number to 64 bits, as converting a larger one is undefined.
int64_t saturated(double whole) {
    constexpr double limit = 9223372036854775808.0;
    if (std::isnan(whole)) return 0;
    if (whole >= limit) return INT64_MAX;
    return whole < -limit ? INT64_MIN : int64_t(whole);
}

}  // namespace

double hash_unit(uint64_t value, uint64_t word, uint64_t seed) {
    return double(split_mix(split_mix(split_mix(value) ^ word) ^ seed) >> 11) * 0x1p-53;
}

double gradient_noise(uint64_t seed, uint64_t word, double x) {
    double floor = std::floor(x), c = x - floor;
    uint64_t cell = uint64_t(saturated(floor));  // unsigned, so that the cell after the last is the first
    double left = c * (2 * hash_unit(cell, word, seed) - 1);
    double right = (c - 1) * (2 * hash_unit(cell + 1, word, seed) - 1);
    double fade = c * c * c * (c * (6 * c - 15) + 10);
    return 2 * (left + fade * (right - left));
}

}  // namespace stage
