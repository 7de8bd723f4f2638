/*
 * Turns a range selector into one weight per character. Start, end and offset become a window
 * measured in units, a shape gives each unit a value from its place against that window, and
 * easing, contrast and amount follow in that order. The query for reached units must stay in step
 * with this calculation, since a caller may leave out the units that it excludes.
 */
#include <algorithm>
#include <cmath>
#include <numbers>
#include <numeric>

#include "base/saturate.h"
#include "stage-text/anim/mix.h"
#include "stage-text/anim/selector.h"

namespace stage {
namespace {

double clamp_unit(double value) {
    return std::clamp(value, 0.0, 1.0);
}

double bezier(double t, double a, double b) {
    return 3 * t * (1 - t) * (1 - t) * a + 3 * t * t * (1 - t) * b + t * t * t;
}

// Finds the t at which the curve's x equals the value by halving the interval 60 times, then
// returns y there. This needs x to rise with t, which holds while x1 and x2 are within 0 to 1.
// Control points on the diagonal make a straight line, so the value passes through unclamped.
double ease(const SelectorCurve& curve, double value) {
    if (curve.x1 == curve.y1 && curve.x2 == curve.y2) return value;
    const double wanted = clamp_unit(value);
    double low = 0, high = 1;
    for (int i = 0; i < 60; ++i) {
        const double middle = (low + high) / 2;
        (bezier(middle, curve.x1, curve.x2) < wanted ? low : high) = middle;
    }
    return bezier((low + high) / 2, curve.y1, curve.y2);
}

struct Window {
    double low, high;
    double size() const { return high - low; }
};

// With 10 units, start 0.2, end 0.5 and offset 0.1 give a window from 3 to 6. A start past the end
// is swapped, so the size isn't negative.
Window find_window(const RangeSelector& selector, double count) {
    const double scale = selector.in_units ? 1 : count;
    const double end = selector.end ? *selector.end * scale : count;
    const double from = selector.start * scale + selector.offset * scale, to = end + selector.offset * scale;
    return {std::min(from, to), std::max(from, to)};
}

double falloff(const RangeSelector& selector, double centre) {
    if (centre < 0 || centre > 1) return 0;
    if (centre < selector.falloff_start) return ease(selector.falloff, centre / selector.falloff_start);
    if (centre <= selector.falloff_end) return 1;
    return ease(selector.falloff, (1 - centre) / (1 - selector.falloff_end));
}

// How much of the unit from `at` to `at + 1` lies within the window.
double square(const Window& window, double at) {
    // For a window from 1.25 to 3.5, units 0 to 4 get 0, 0.75, 1, 0.5 and 0.
    if (at >= window.low) return clamp_unit(window.high - at);
    if (at < std::floor(window.low)) return 0;
    return clamp_unit(std::min(window.high - at, 1.0) - (window.low - at));
}

double shape(const RangeSelector& selector, const Window& window, double at) {
    // Each unit is sampled at its middle, so a window from 0 to 4 ramps up as 0.125, 0.375, 0.625
    // and 0.875.
    const double size = window.size(), inside = std::clamp(at + 0.5 - window.low, 0.0, size);
    const double centre = (at + 0.5 - window.low) / size, within = clamp_unit(centre);
    if (selector.shape == SelectorShape::Square) return square(window, at);
    // The quotients above are meaningless for an empty window, so this must come before they are
    // used. Ramps become hard steps.
    if (size == 0) {
        if (selector.shape == SelectorShape::RampUp) return window.high <= at;
        return selector.shape == SelectorShape::RampDown && window.high > at;
    }
    switch (selector.shape) {
        case SelectorShape::RampUp:
            return within;
        case SelectorShape::RampDown:
            return 1 - within;
        case SelectorShape::Triangle:
            return within < 0.5 ? 2 * within : 1 - 2 * (within - 0.5);
        case SelectorShape::Round: {
            const double half = size / 2, away = inside - half;
            return std::sqrt(std::max(1 - away * away / (half * half), 0.0));
        }
        case SelectorShape::Smooth:
            return (std::cos(2 * std::numbers::pi * inside / size + std::numbers::pi) + 1) * 0.5;
        default:
            return falloff(selector, centre);
    }
}

// A positive amount moves its control point sideways, which flattens that end of the curve; a
// negative one moves it vertically, which steepens it. Two zeros keep the points on the diagonal.
SelectorCurve easing(const RangeSelector& selector) {
    const double low = selector.ease_low, high = selector.ease_high;
    return {std::max(low, 0.0), low > 0 ? 0 : -low, high > 0 ? 1 - high : 1, high > 0 ? 1 : 1 + high};
}

// A smoothness of 0.5 stretches 0.25 to 0.75 over 0 to 1. The minimum width avoids dividing by
// zero.
double sharpen(double value, double smoothness) {
    if (smoothness >= 1) return value;
    const double width = std::max(smoothness, 1e-8), start = 0.5 - width / 2;
    return value < start ? 0 : std::min((value - start) / width, 1.0);
}

// Returns an empty list if the units keep their order.
std::vector<uint32_t> random_order(const RangeSelector& selector, uint32_t count) {
    if (!selector.random_order) return {};
    std::vector<uint32_t> order(count);
    std::iota(order.begin(), order.end(), 0);
    uint64_t state = selector.seed;
    for (uint32_t left = count; left >= 2; --left) {
        state = mix_bits(state);
        std::swap(order[left - 1], order[state % left]);
    }
    return order;
}

}  // namespace

std::pair<uint32_t, uint32_t> reached_units(const RangeSelector& selector, uint32_t count) {
    const SelectorCurve curve = easing(selector);
    const bool eased = curve.x1 != curve.y1 || curve.x2 != curve.y2;
    if (selector.shape != SelectorShape::Square || selector.random_order || eased) return {0, count};
    const Window window = find_window(selector, count);
    const auto unit = [&](double at) { return std::min(saturate<uint32_t>(at), count); };
    return {unit(std::floor(window.low)), unit(std::ceil(window.high))};
}

std::vector<Weight> eval_range_selector(const RangeSelector& selector, const SelectorUnits& units) {
    if (units.count == 0 || units.units.empty()) return std::vector<Weight>(units.units.size());
    const Window window = find_window(selector, units.count);
    const SelectorCurve curve = easing(selector);
    const std::vector<uint32_t> order = random_order(selector, units.count);
    // Many characters may share a unit, and the curves cost more than everything else, so they are computed
    // once per unit.
    std::vector<double> weights;
    const uint32_t first = units.units.front();
    for (uint32_t unit = first; unit <= units.units.back(); ++unit) {
        double value = shape(selector, window, order.empty() ? unit : order[unit]);
        if (selector.shape != SelectorShape::Custom) value = ease(curve, value);
        weights.push_back(sharpen(value, selector.smoothness) * selector.amount);
    }
    std::vector<Weight> out;
    out.reserve(units.units.size());
    for (uint32_t unit : units.units) {
        const double weight = weights[unit - first];
        out.push_back({weight, weight, weight});
    }
    return out;
}

}  // namespace stage
