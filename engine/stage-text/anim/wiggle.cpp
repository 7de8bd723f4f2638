/*
 * Gives each unit weights that drift smoothly over time, by mixing noise common to the units with
 * noise of its own. The noise depends on nothing but its key and position, so any time can be
 * evaluated directly and repeated.
 */
#include <cmath>

#include "stage-text/anim/mix.h"
#include "stage-text/anim/selector.h"

namespace stage {

double value_noise_1d(std::array<uint64_t, 3> key, int dimensions, double at) {
    uint64_t hash = mix_bits(key[0] ^ uint64_t(dimensions) ^ 0x51574F4E4F495345);
    hash = mix_bits(key[1] ^ hash);
    if (dimensions != 2) hash = mix_bits(key[2] ^ hash);
    const auto random = [&](int64_t point) {
        return 2 * (double(mix_bits(hash ^ uint64_t(point)) >> 11) * 0x1p-53) - 1;
    };
    // The fade is flat at 0 and 1, so the noise has no kinks at the integers.
    const double floor = std::floor(at), f = at - floor, fade = f * f * f * (f * (6 * f - 15) + 10);
    const double from = random(int64_t(floor)), to = random(int64_t(floor) + 1);
    return from + fade * (to - from);
}

std::vector<Weight> eval_wiggle_selector(const WiggleSelector& selector, const SelectorUnits& units,
                                         double time) {
    // A phase of 360 degrees equals one step between random values.
    const double at = time * selector.per_second + selector.temporal_phase / 360;
    std::vector<Weight> out;
    out.reserve(units.units.size());
    for (uint32_t unit : units.units) {
        Weight weight;
        for (size_t i = 0; i < 3; ++i) {
            const uint64_t channel = selector.lock_dimensions ? 0 : i;
            const double common = value_noise_1d({selector.seed, channel, 0}, 2, at);
            const double own =
                value_noise_1d({selector.seed, channel, unit}, 3, at + selector.spatial_phase * unit / 360);
            const double noise = selector.correlation * common + (1 - selector.correlation) * own;
            // Maps -1 to 1 onto the minimum to the maximum, so 0 gives their midpoint.
            weight[i] = selector.min_amount + (noise + 1) * (selector.max_amount - selector.min_amount) * 0.5;
        }
        out.push_back(weight);
    }
    return out;
}

}  // namespace stage
