/*
 * Works out how strongly each enabled animator affects the characters. An animator first gets a
 * list of candidate characters and a starting weight, then its selectors are evaluated in order
 * and combined into the x, y and z weights. The results are clamped, and characters left without
 * effect are usually dropped. The characters and weights are parallel lists, so both must be
 * changed together. Unit counts are cached per animator, because they depend on its list of
 * characters.
 */
#include <algorithm>
#include <cmath>
#include <numeric>
#include <optional>

#include "stage-text/anim/animate.h"

namespace stage {
namespace {

SelectorMode selector_mode(const TextSelector& selector) {
    return std::visit([](const auto& one) { return one.mode; }, selector);
}
SelectorUnit selector_unit(const TextSelector& selector) {
    return std::visit([](const auto& one) { return one.unit; }, selector);
}

double combine(SelectorMode mode, double a, double b) {
    switch (mode) {
        case SelectorMode::Add:
            return a + b;
        case SelectorMode::Subtract:
            return a - b;
        case SelectorMode::Intersect:
            return a * b;
        case SelectorMode::Min:
            return std::fmin(a, b);
        case SelectorMode::Max:
            return std::fmax(a, b);
        case SelectorMode::Difference:
            break;
    }
    return std::abs(a - b);
}

// If the first selector takes something away, everything is selected to begin with.
double start_weight(const TextAnimator& animator) {
    if (animator.selectors.empty()) return 1;
    const SelectorMode mode = selector_mode(animator.selectors.front());
    // The result becomes 1 or 0. Starting an intersection from 0 would leave it at 0 whatever the
    // selector gives.
    return mode == SelectorMode::Subtract || mode == SelectorMode::Intersect || mode == SelectorMode::Min;
}

std::vector<uint32_t> characters_between(uint32_t first, uint32_t end) {
    std::vector<uint32_t> characters(end - first);
    std::iota(characters.begin(), characters.end(), first);
    return characters;
}

// Characters with a weight of 0 stay the same, except in this way of fading.
bool changes_unweighted(const TextAnimator& animator) {
    return animator.opacity && animator.opacity_mode == OpacityMode::Multiply;
}

// If the animator has a single selector and leaves everything outside it alone, returns that selector, else
// null. When letters move one by one, each has an animator of its own, which must not go through all the
// others.
const RangeSelector* find_window(const TextAnimator& animator) {
    if (animator.span || changes_unweighted(animator) || animator.selectors.size() != 1) return nullptr;
    const auto* range = std::get_if<RangeSelector>(&animator.selectors.front());
    // Leaving characters out is valid only if a selector weight of 0 ends as 0. Of the modes,
    // subtracting fails this as a first selector, since 1 - 0 is 1.
    const bool narrow = range && range->unit == SelectorUnit::Characters &&
                        combine(range->mode, start_weight(animator), 0) == 0;
    return narrow ? range : nullptr;
}

using CountedUnits = std::array<std::optional<SelectorUnits>, 4>;  // indexed by SelectorUnit

// Finds the characters that an animator can change, which are the ones that its selectors count.
std::vector<uint32_t> find_characters(const TextAnimator& animator, const TextComposeContext& context,
                                      CountedUnits& counted) {
    const uint32_t count = uint32_t(context.clusters.size());
    if (const RangeSelector* window = find_window(animator)) {
        const auto [first, end] = reached_units(*window, count);
        std::vector<uint32_t> characters = characters_between(first, end);
        // Units are stored here as positions in the whole text. If 3 to 5 of 10 characters are
        // reached, the selector must see units 3, 4 and 5 of 10; counting the short list later
        // would give 0, 1 and 2 of 3.
        counted[size_t(SelectorUnit::Characters)] = {characters, count};
        return characters;
    }
    std::vector<uint32_t> characters = characters_between(0, count);
    if (animator.span)
        std::erase_if(characters, [&](uint32_t i) { return context.cluster_spans[i] != *animator.span; });
    return characters;
}

// Moves the kept entries to the front of both lists, which preserves their order. A character
// stays if any of its three weights isn't 0.
void drop_unweighted(WeightedAnimator& weighted) {
    if (changes_unweighted(*weighted.animator)) return;
    size_t kept = 0;
    for (size_t i = 0; i < weighted.characters.size(); ++i) {
        if (weighted.weights[i] == Weight{}) continue;
        weighted.characters[kept] = weighted.characters[i];
        weighted.weights[kept++] = weighted.weights[i];
    }
    weighted.characters.resize(kept);
    weighted.weights.resize(kept);
}

}  // namespace

std::vector<WeightedAnimator> weigh_animators(const TextSource& source, const TextComposeContext& context,
                                              const TextBlockLayout& block) {
    std::vector<WeightedAnimator> all;
    for (const TextAnimator& animator : source.animators) {
        if (!animator.enabled) continue;
        CountedUnits counted;
        // Holds a pointer to the animator, so the source must outlive the result and its list of
        // animators must not be changed meanwhile.
        WeightedAnimator weighted{&animator, find_characters(animator, context, counted), {}};
        const double start = start_weight(animator);
        weighted.weights.assign(weighted.characters.size(), {start, start, start});

        for (const TextSelector& selector : animator.selectors) {
            const SelectorUnit unit = selector_unit(selector);
            auto& units = counted[size_t(unit)];
            // Selectors with the same unit share one count. For a narrowed list it is already
            // filled in.
            if (!units) units = count_selector_units(context, block, weighted.characters, unit);
            const auto* range = std::get_if<RangeSelector>(&selector);
            const std::vector<Weight> more =
                range ? eval_range_selector(*range, *units)
                      : eval_wiggle_selector(std::get<WiggleSelector>(selector), *units, source.time);
            for (size_t i = 0; i < more.size(); ++i)
                for (size_t lane = 0; lane < 3; ++lane)
                    weighted.weights[i][lane] =
                        combine(selector_mode(selector), weighted.weights[i][lane], more[i][lane]);
        }
        // Clamping waits until all selectors are combined. Adding 0.8 twice and subtracting 0.5
        // gives 1.1 and so 1, where clamping after each step would give 0.5.
        for (Weight& weight : weighted.weights)
            for (double& lane : weight) lane = std::clamp(lane, animator.positive_weights ? 0.0 : -1.0, 1.0);
        drop_unweighted(weighted);
        all.push_back(std::move(weighted));
    }
    return all;
}

}  // namespace stage
