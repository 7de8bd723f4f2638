/*
 * Checks the keys of a channel and finds its value at a time. new_checked_channel() validates the
 * keys once and stores times and easings side by side. Sampling then only searches the times,
 * interpolates, refuses results that aren't finite and applies the range of the property.
 * sample_keys() skips the checks and builds the easing when it needs one. A sample may point at a
 * key's own value, so the keys must outlive it.
 */
#include "stage-anim/sample/checked.h"

#include <algorithm>
#include <cmath>

#include "stage-anim/sample/blend.h"
#include "stage-anim/sample/limits.h"

namespace stage {
namespace {

// Bool and Text have no values in between, so they hold whatever their interp says.
bool holds(const Key& key) {
    ValueKind kind = value_kind(key.value);
    return std::holds_alternative<interp::Hold>(key.interp) || kind == ValueKind::Bool ||
           kind == ValueKind::Text;
}

// The value at a time between key k and the next.
template <class EasingOf>
Sample sample_after(std::span<const Key> keys, size_t k, double time, EasingOf&& easing) {
    // The easing comes from a callable, so it is fetched only if there is a next key and a value
    // between the two is needed. The callers' use of k + 1 depends on this.
    const Key& key = keys[k];
    if (k + 1 == keys.size() || holds(key)) return &key.value;
    double u = segment_fraction(key.time, keys[k + 1].time, time);
    // At the key itself the stored value is returned without a copy. This includes a time slightly
    // before the key that the tolerance assigned to it, since the fraction is limited to 0.
    if (u == 0) return &key.value;
    return interp_key_values(easing(k), key.value, keys[k + 1].value, u);
}

// Counts the times up to `time`, without branches that a processor could mispredict.
size_t count_until(const std::vector<double>& times, double time) {
    // Everything before begin is at or below the time. For times 0, 1, 2 and time 1, begin moves
    // past 0 and then past 1. The remaining 2 is too late, so the count is 2. The number of rounds
    // depends only on the size.
    const double* begin = times.data();
    size_t size = times.size();
    while (size > 1) {
        size_t half = size / 2;
        begin += half * size_t(begin[half - 1] <= time);
        size -= half;
    }
    return size_t(begin - times.data()) + (size == 1 && *begin <= time);
}

// Brings a sample that isn't a number into the range of its property. Paths, and gradients held by a key, are
// within it already.
Sample into_domain(Sample sample) {
    // The sample must not be empty, as it is dereferenced here.
    switch (value_kind(*sample)) {
        case ValueKind::Color:
            return PropValue(clamp_color_unit(std::get<Rgba>(*sample)));
        case ValueKind::Gradient:
            // made() is null for a gradient that belongs to a key, so the key's own value is never
            // changed.
            if (PropValue* made = sample.made())
                for (GradientStop& stop : std::get<GradientValue>(*made).stops)
                    stop.color = clamp_color_unit(stop.color);
            return sample;
        default:
            return sample;
    }
}

}  // namespace

Result<void, AnimError> check_channel_def(const PropDef& def) {
    if (auto checked = check_prop_def(def); !checked) return refuse(AnimError::BadProp{checked.error()});
    return {};
}

Result<void, AnimError> check_sample_time(double time) {
    // Must come first: a NaN would pass the comparison below.
    if (!std::isfinite(time)) return refuse(AnimError::BadTime{time});
    if (std::abs(time) > max_key_time) return refuse(AnimError::OutOfLimit{"시각", time, max_key_time});
    return {};
}

// The two times must differ. From -1.5e308 to 1.5e308 the distance overflows, but the halves give
// 0.75e308 / 1.5e308 = 0.5 for time 0.
double segment_fraction(double from, double to, double time) {
    // The distance between times at opposite ends of the range exceeds what a double can hold.
    double u =
        std::isfinite(to - from) ? (time - from) / (to - from) : (time / 2 - from / 2) / (to / 2 - from / 2);
    return std::clamp(u, 0.0, 1.0);
}

Sample sample_keys(std::span<const Key> keys, double time) {
    if (keys.empty()) return {};
    std::optional<size_t> k = key_index_at_or_before(keys, time);
    if (!k) return &keys.front().value;
    return sample_after(keys, *k, time, [&](size_t k) {
        return make_easing(keys[k].interp, keys[k + 1].time - keys[k].time);
    });
}

Result<CheckedChannel, AnimError> new_checked_channel(std::span<const Key> keys, ValueKind kind) {
    TRY(check_channel_keys(keys, kind));
    CheckedChannel channel{keys, nullptr, kind, std::vector<double>(keys.size()),
                           std::vector<CheckedChannel::Step>(keys.size())};
    for (size_t i = 0; i < keys.size(); ++i) {
        // The last key has no segment after it, so its duration is 0 and its easing is never used
        // for a blend.
        double duration = i + 1 < keys.size() ? keys[i + 1].time - keys[i].time : 0;
        channel.times[i] = keys[i].time;
        channel.steps[i].easing = make_easing(keys[i].interp, duration);
        if (kind == ValueKind::Number) channel.steps[i].number = std::get<double>(keys[i].value);
    }
    return channel;
}

Result<CheckedChannel, AnimError> new_checked_channel(std::span<const Key> keys, const PropDef& def) {
    TRY(check_channel_def(def));
    CheckedChannel channel = TRY(new_checked_channel(keys, def.kind));
    // Keeps only the address, so the definition must live as long as the channel.
    channel.def = &def;
    return channel;
}

Result<double, AnimError> sample_number_checked(const CheckedChannel& channel, double time) {
    TRY(check_sample_time(time));
    const auto& [keys, def, kind, times, steps] = channel;
    // The tolerance lets a time just short of a key count as being at it. A count of 0 means a
    // time before the first key, whose value then applies. Reading steps[k] needs at least one
    // key.
    size_t count = count_until(times, time + key_time_tolerance);
    size_t k = count > 0 ? count - 1 : 0;
    double value = steps[k].number;
    if (count > 0 && count < times.size() && steps[k].easing.kind != Easing::Kind::Hold) {
        double u = segment_fraction(times[k], times[k + 1], time);
        if (u > 0) value = interp_numbers(steps[k].easing, value, steps[k + 1].number, u);
    }
    if (!std::isfinite(value)) return refuse(AnimError::NotFinite{time});
    // Limits the value after interpolation, since a curve can leave the range between two keys
    // that are within it. The finite check comes before, or the clamp would turn an infinity into
    // an ordinary limit.
    return def && def->range ? std::clamp(value, def->range->min, def->range->max) : value;
}

Result<Sample, AnimError> sample_channel_checked(const CheckedChannel& channel, double time) {
    TRY(check_sample_time(time));
    if (channel.keys.empty()) return Sample();
    // Numbers have had their range applied by the time they return, so they skip into_domain().
    if (channel.kind == ValueKind::Number) return Sample(TRY(sample_number_checked(channel, time)));

    size_t count = count_until(channel.times, time + key_time_tolerance);
    Sample sample = count == 0 ? Sample(&channel.keys.front().value)
                               : sample_after(channel.keys, count - 1, time, [&](size_t k) -> const Easing& {
                                     return channel.steps[k].easing;
                                 });
    if (!prop_value_is_finite(*sample)) return refuse(AnimError::NotFinite{time});
    return channel.def ? into_domain(std::move(sample)) : std::move(sample);
}

Result<std::optional<PropValue>, AnimError> eval_channel_at(std::span<const Key> keys, const PropDef& def,
                                                            double time) {
    // The channel is local, but a stored sample points into the caller's keys. take() then copies
    // or moves the value out, so the result depends on neither.
    CheckedChannel channel = TRY(new_checked_channel(keys, def));
    Sample sample = TRY(sample_channel_checked(channel, time));
    if (!sample) return std::nullopt;
    return std::move(sample).take();
}

}  // namespace stage
