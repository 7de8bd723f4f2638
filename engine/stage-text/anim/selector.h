// How much of an animator each character takes.
#pragma once

#include <array>
#include <span>

#include "stage-text/frame/block.h"

namespace stage {

using Weight = std::array<double, 3>;  // for x, y and z

// What selectors count: the unit of each character of a set, in rising order, and how many there are in all.
struct SelectorUnits {
    std::vector<uint32_t> units;
    uint32_t count = 0;
};
SelectorUnits count_selector_units(const TextComposeContext& context, const TextBlockLayout& block,
                                   std::span<const uint32_t> characters, SelectorUnit unit);

// The units from the first up to the second one: whatever lies beyond them takes nothing.
std::pair<uint32_t, uint32_t> reached_units(const RangeSelector& selector, uint32_t count);
std::vector<Weight> eval_range_selector(const RangeSelector& selector, const SelectorUnits& units);
std::vector<Weight> eval_wiggle_selector(const WiggleSelector& selector, const SelectorUnits& units,
                                         double time);

// Smooth between the whole numbers, -1 to 1. The same key always gives the same noise. `dimensions`: how many
// numbers of the key count.
double value_noise_1d(std::array<uint64_t, 3> key, int dimensions, double at);

}  // namespace stage
