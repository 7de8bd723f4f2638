#include "stage-shape/ops/noise.h"

#include <algorithm>

namespace stage {

namespace {

constexpr uint64_t phase_step = 15074714826142052245u;

uint64_t next_state(uint64_t state) {
    return state * 6364136223846793005u + 1442695040888963407u;
}
double to_unit(uint64_t state) {
    return 2 * double(state >> 32) / 4294967295.0 - 1;
}

Point fixed_pair(uint64_t key) {
    const uint64_t first = next_state(key);
    return {to_unit(first), to_unit(next_state(first))};
}

}  // namespace

Point noise_pair(uint64_t key, double phase) {
    const double whole = std::floor(phase), part = phase - whole;
    // Phases beyond 64 bits have no fraction left, so they can all be treated as the largest.
    const uint64_t step = uint64_t(int64_t(std::clamp(whole, -0x1p63, 0x1.fffffffffffffp62)));
    const Point from = fixed_pair(key ^ (step * phase_step)),
                to = fixed_pair(key ^ ((step + 1) * phase_step));
    return lerp(from, to, part * part * (3 - 2 * part));
}

}  // namespace stage
