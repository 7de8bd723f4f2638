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

// Selectors that take away begin with everything.
double start_weight(const TextAnimator& animator) {
    if (animator.selectors.empty()) return 1;
    const SelectorMode mode = selector_mode(animator.selectors.front());
    return mode == SelectorMode::Subtract || mode == SelectorMode::Intersect || mode == SelectorMode::Min;
}

std::vector<uint32_t> find_characters(const TextAnimator& animator, const TextComposeContext& context) {
    std::vector<uint32_t> characters(context.clusters.size());
    std::iota(characters.begin(), characters.end(), 0);
    if (animator.span)
        std::erase_if(characters, [&](uint32_t i) { return context.cluster_spans[i] != *animator.span; });
    return characters;
}

// A weight of 0 changes nothing, but for this way to fade.
void drop_unweighted(WeightedAnimator& weighted) {
    const TextAnimator& animator = *weighted.animator;
    if (animator.opacity && animator.opacity_mode == OpacityMode::Multiply) return;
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
        WeightedAnimator weighted{&animator, find_characters(animator, context), {}};
        const double start = start_weight(animator);
        weighted.weights.assign(weighted.characters.size(), {start, start, start});

        std::array<std::optional<SelectorUnits>, 4> counted;
        for (const TextSelector& selector : animator.selectors) {
            const SelectorUnit unit = selector_unit(selector);
            auto& units = counted[size_t(unit)];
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
        for (Weight& weight : weighted.weights)
            for (double& lane : weight) lane = std::clamp(lane, animator.positive_weights ? 0.0 : -1.0, 1.0);
        drop_unweighted(weighted);
        all.push_back(std::move(weighted));
    }
    return all;
}

}  // namespace stage
