// How much an animator affects each character.
#pragma once

#include <array>
#include <span>

#include "stage-text/frame/block.h"

namespace stage {

using Weight = std::array<double, 3>;  // for x, y and z

// What a selector counts: the unit of each character, in ascending order, and the total number of units.
struct SelectorUnits {
    std::vector<uint32_t> units;
    uint32_t count = 0;
};
SelectorUnits count_selector_units(const TextComposeContext& context, const TextBlockLayout& block,
                                   std::span<const uint32_t> characters, SelectorUnit unit);

// Returns a first and an end unit. Units outside this range aren't affected.
std::pair<uint32_t, uint32_t> reached_units(const RangeSelector& selector, uint32_t count);
std::vector<Weight> eval_range_selector(const RangeSelector& selector, const SelectorUnits& units);
std::vector<Weight> eval_wiggle_selector(const WiggleSelector& selector, const SelectorUnits& units,
                                         double time);

// Smooth noise between -1 and 1, with random values at the integers. The same key always gives the same
// noise. `dimensions` is how many numbers of the key are used.
double value_noise_1d(std::array<uint64_t, 3> key, int dimensions, double at);

}  // namespace stage
