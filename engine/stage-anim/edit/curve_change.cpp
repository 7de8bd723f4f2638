/*
 * Measures what an edit of keys did to a channel: how far its curve moved and which tangent modes
 * still describe its handles. curve_deviation samples the old and the new keys at the same moments
 * and keeps the largest prop_value_distance. measure_curve_change reports that distance, unless
 * the edit claims to be exact and a strict second pass stays within a tolerance scaled to the old
 * values. demote_key_tangent and check_handle_values look at handles instead, so the
 * interpolations around a key must be final before they run.
 */
#include "stage-anim/edit/curve_change.h"

#include <algorithm>
#include <cmath>
#include <limits>

#include "stage-anim/edit/split.h"
#include "stage-anim/sample/checked.h"

namespace stage {
namespace {

constexpr double infinity = std::numeric_limits<double>::infinity();

// Both handles of the segment between a key and the next, each as (seconds, value) from its own key.
struct SegmentHandles {
    Point out, in;
};
std::optional<SegmentHandles> segment_handles(const Key& key, const Key& next) {
    const double *a = std::get_if<double>(&key.value), *b = std::get_if<double>(&next.value);
    if (!a || !b || !has_handles(key.interp)) return {};
    auto [x1, dv1, x2, dv2] = value_curve_handles(key.interp, *a, *b);
    // x1 and x2 are both fractions counted from the segment's start. Over 2 seconds, 0.25 and 0.75
    // become 0.5 seconds after the first key and -0.5 seconds from the second.
    double duration = next.time - key.time;
    return SegmentHandles{{x1 * duration, dv1}, {(x2 - 1) * duration, dv2}};
}

bool opposite(double in, double out) {
    // The tolerance is relative to the larger number. Two zeros count as opposite.
    return std::abs(in + out) <= std::max({std::abs(in), std::abs(out), 1e-300}) * 1e-9;
}

// The strictest mode that two handles fulfil. Time and value are compared as they are, without scaling them
// to each other.
Tangent kept_tangent(Point in, Point out) {
    if (opposite(in.y, out.y) && opposite(in.x, out.x)) return Tangent::Mirrored;
    // Taking the roots before multiplying keeps the product of two long or two tiny handles in
    // range.
    double size = std::sqrt(dot(in, in)) * std::sqrt(dot(out, out));
    // A handle without length has no direction, so nothing contradicts a common line.
    if (size == 0) return Tangent::Aligned;
    bool in_line = std::abs(cross(in, out)) <= size * 1e-9;
    return in_line && dot(in, out) <= 0 ? Tangent::Aligned : Tangent::Broken;
}

double distance(Rgba a, Rgba b) {
    auto apart = [](float x, float y) { return std::abs(double(x) - double(y)); };
    return std::max({apart(a.r, b.r), apart(a.g, b.g), apart(a.b, b.b), apart(a.a, b.a)});
}

double distance(const PathValue& a, const PathValue& b) {
    // Points are compared in pairs, which needs equal counts.
    if (a.closed != b.closed || a.points.size() != b.points.size()) return infinity;
    double largest = 0;
    auto apart = [&](Point p, Point q) {
        largest = std::max({largest, std::abs(p.x - q.x), std::abs(p.y - q.y)});
    };
    for (size_t i = 0; i < a.points.size(); ++i) {
        apart(a.points[i].pos, b.points[i].pos);
        apart(a.points[i].handle_in, b.points[i].handle_in);
        apart(a.points[i].handle_out, b.points[i].handle_out);
    }
    return largest;
}

double distance(const GradientValue& a, const GradientValue& b) {
    if (a.stops.size() != b.stops.size()) return infinity;
    double largest = 0;
    for (size_t i = 0; i < a.stops.size(); ++i) {
        largest = std::max({largest, std::abs(a.stops[i].offset - b.stops[i].offset),
                            distance(a.stops[i].color, b.stops[i].color)});
    }
    return largest;
}

std::vector<double> key_times(std::span<const Key> a, std::span<const Key> b) {
    std::vector<double> times;
    for (std::span<const Key> keys : {a, b}) {
        for (const Key& key : keys) times.push_back(key.time);
    }
    std::ranges::sort(times);
    // Only identical times collapse into one. Keys that are merely close together all stay.
    times.erase(std::ranges::unique(times).begin(), times.end());
    return times;
}

// 63 moments between neighbouring keys, then each key's own moment and the ones right beside it, where jumps
// are.
std::vector<double> sample_times(const std::vector<double>& times) {
    std::vector<double> samples;
    samples.reserve(times.size() * 66);
    for (size_t i = 0; i + 1 < times.size(); ++i) {
        for (int k = 1; k < 64; ++k) samples.push_back(times[i] * (1 - k / 64.0) + times[i + 1] * (k / 64.0));
    }
    for (double time : times) {
        // Twice the tolerance lies outside the margin that the strict pass skips, so it still sees
        // both sides of a jump. The moments before the first and after the last old key are
        // dropped in curve_deviation.
        for (double offset : {-2 * key_time_tolerance, 0.0, 2 * key_time_tolerance})
            samples.push_back(time + offset);
    }
    return samples;
}

// How far apart two curves may lie and still count as the same, given the size of the old curve's numbers.
double kept_tolerance(std::span<const Key> keys) {
    if (keys.empty()) return 0;
    switch (value_kind(keys[0].value)) {
        case ValueKind::Bool:
        case ValueKind::Text:
            return 0;
        case ValueKind::Color:
        case ValueKind::Gradient:
            return 1e-6;
        case ValueKind::Number:
        case ValueKind::Path:
            break;
    }
    double low = infinity, high = -infinity, handle = 0;
    auto see = [&](double value) {
        low = std::min(low, value);
        high = std::max(high, value);
    };
    auto see_handle = [&](Point offset) {
        // Tall handles can carry the curve far beyond the values of its keys, so they count
        // towards its size. Infinite ones would make the tolerance useless.
        if (is_finite(offset)) handle = std::max(handle, std::abs(offset.y));
    };
    for (size_t i = 0; i < keys.size(); ++i) {
        if (const double* number = std::get_if<double>(&keys[i].value)) see(*number);
        if (const PathValue* path = std::get_if<PathValue>(&keys[i].value)) {
            for (const PathPoint& point : path->points) {
                for (Point p : {point.pos, point.handle_in, point.handle_out}) see(p.x), see(p.y);
            }
        }
        auto handles = i + 1 < keys.size() ? segment_handles(keys[i], keys[i + 1]) : std::nullopt;
        if (handles) see_handle(handles->out), see_handle(handles->in);
    }
    if (low > high) return 0;  // paths without points
    // The first term follows the curve's extent, the second allows for rounding in large numbers.
    // Values from 1000 to 1010 without taller handles give 10 * 1e-9 + 1010 * 2^-48, about
    // 1.0004e-8.
    return std::max(high - low, handle) * 1e-9 + std::max(std::abs(low), std::abs(high)) * 0x1p-48;
}

}  // namespace

void demote_key_tangent(std::span<Key> keys, size_t index) {
    // The first and the last key have a segment on one side only, so there are no two handles to
    // relate.
    if (index == 0 || index + 1 >= keys.size()) return;
    auto before = segment_handles(keys[index - 1], keys[index]),
         after = segment_handles(keys[index], keys[index + 1]);
    if (!before || !after || !is_finite(before->in) || !is_finite(after->out)) return;
    // Relies on looser modes having smaller enum values. A mode can only be lowered here: a Broken
    // key stays Broken even if its handles happen to mirror each other.
    keys[index].tangent = std::min(keys[index].tangent, kept_tangent(before->in, after->out));
}

Result<void, AnimError> check_handle_values(std::span<const Key> keys, size_t begin, size_t end) {
    for (size_t i = begin; i < end && i + 1 < keys.size(); ++i) {
        auto handles = segment_handles(keys[i], keys[i + 1]);
        if (!handles) continue;
        double from = std::get<double>(keys[i].value), to = std::get<double>(keys[i + 1].value);
        // Two finite numbers can still overflow when added, such as 1e308 and 1e308, so the sums
        // are checked.
        if (!std::isfinite(from + handles->out.y) || !std::isfinite(to + handles->in.y)) {
            return refuse(AnimError::NotFinite{keys[i].time});
        }
    }
    return {};
}

double prop_value_distance(const PropValue& a, const PropValue& b) {
    if (a.index() == b.index()) {
        if (const double* number = std::get_if<double>(&a)) return std::abs(*number - std::get<double>(b));
        if (const Rgba* color = std::get_if<Rgba>(&a)) return distance(*color, std::get<Rgba>(b));
        if (const PathValue* path = std::get_if<PathValue>(&a))
            return distance(*path, std::get<PathValue>(b));
        if (const auto* gradient = std::get_if<GradientValue>(&a))
            return distance(*gradient, std::get<GradientValue>(b));
    }
    // Booleans, texts and values of two different kinds end up here, where only equality counts.
    return a == b ? 0 : infinity;
}

Result<double, AnimError> curve_deviation(std::span<const Key> old_keys, std::span<const Key> new_keys,
                                          bool strict) {
    if (old_keys.empty()) return 0.0;
    std::vector<double> times = key_times(old_keys, new_keys);
    auto skipped = [&](double time) {
        if (time < old_keys.front().time || time > old_keys.back().time) return true;
        if (!strict) return false;
        // Finds the first key strictly after the moment, so a sample exactly on a key isn't
        // skipped on account of that key.
        auto next = std::ranges::upper_bound(times, time);
        return next != times.end() && *next <= time + key_time_tolerance;
    };
    double largest = 0;
    for (double time : sample_times(times)) {
        if (skipped(time)) continue;
        Sample before = sample_keys(old_keys, time), after = sample_keys(new_keys, time);
        if (!before || !after) continue;
        double apart = prop_value_distance(*before, *after);
        ValueKind kind = value_kind(*before);
        // For numbers and colours, infinity can only come from the arithmetic. For the other kinds
        // it is a valid answer, meaning that the values can't be compared.
        bool overflow = std::isinf(apart) && (kind == ValueKind::Number || kind == ValueKind::Color);
        // Both values are checked as well as the distance, because std::max can drop a NaN inside
        // a path or gradient.
        if (!prop_value_is_finite(*before) || !prop_value_is_finite(*after) || std::isnan(apart) ||
            overflow) {
            return refuse(AnimError::NotFinite{time});
        }
        largest = std::max(largest, apart);
    }
    return largest;
}

Result<CurveChange, AnimError> measure_curve_change(bool exact, std::span<const Key> old_keys,
                                                    std::span<const Key> new_keys) {
    // This pass also covers the moments just before keys, and its result is what a Changed curve
    // reports.
    CurveChange changed{CurveOutcome::Changed, TRY(curve_deviation(old_keys, new_keys, false))};
    if (!exact) return changed;
    double strict = TRY(curve_deviation(old_keys, new_keys, true));
    double tolerance = kept_tolerance(old_keys);
    // Values such as -1e308 and 1e308 make the tolerance infinite, which would accept every curve.
    if (std::isfinite(tolerance) && strict <= tolerance) return CurveChange{CurveOutcome::Kept, 0};
    return changed;
}

}  // namespace stage
