// The value of an animated property at any time.
#pragma once

#include "stage-anim/curve/easing.h"
#include "stage-anim/error.h"
#include "stage-core/value/prop_def.h"

namespace stage {

// Holds nothing, a key's own value, which isn't copied, or a value between two keys.
class Sample {
  public:
    Sample() = default;
    Sample(const PropValue* stored) : value_(stored) {}
    Sample(PropValue made) : value_(std::move(made)) {}
    Sample(double made) : value_(std::in_place_type<PropValue>, made) {}

    const PropValue* get() const {
        if (const PropValue* made = std::get_if<PropValue>(&value_)) return made;
        return std::get<const PropValue*>(value_);
    }
    explicit operator bool() const { return get() != nullptr; }
    const PropValue& operator*() const { return *get(); }
    // Returns the value to be kept. There must be one.
    PropValue take() && {
        if (PropValue* made = std::get_if<PropValue>(&value_)) return std::move(*made);
        return *std::get<const PropValue*>(value_);
    }
    PropValue* made() { return std::get_if<PropValue>(&value_); }

  private:
    std::variant<const PropValue*, PropValue> value_ = nullptr;
};

// The separate checks for a sample, for use by edits.
Result<void, AnimError> check_channel_def(const PropDef& def);
Result<void, AnimError> check_sample_time(double time);
// How far a time is between two others, limited to 0 to 1.
double segment_fraction(double from, double to, double time);

// Checks nothing: the keys must be ascending and the time finite.
Sample sample_keys(std::span<const Key> keys, double time);

// A channel that has been checked, ready to be sampled often and from many threads. It refers to its keys and
// their definition, which must outlive it and not change.
struct CheckedChannel {
    // What a sample needs to know about a key, computed once and stored close together.
    struct Step {
        double number = 0;  // the key's value if the channel holds numbers
        Easing easing;      // to the next key
    };

    std::span<const Key> keys;
    const PropDef* def = nullptr;  // if null, samples aren't limited to any range
    ValueKind kind = ValueKind::Number;
    std::vector<double> times;
    std::vector<Step> steps;
};
Result<CheckedChannel, AnimError> new_checked_channel(std::span<const Key> keys, const PropDef& def);
Result<CheckedChannel, AnimError> new_checked_channel(std::span<const Key> keys, ValueKind kind);

// The sample is empty only if there are no keys.
Result<Sample, AnimError> sample_channel_checked(const CheckedChannel& channel, double time);
// The same for a channel of numbers that has keys.
Result<double, AnimError> sample_number_checked(const CheckedChannel& channel, double time);

// Runs every check, so it is meant for a single sample. Returns nothing if there are no keys.
Result<std::optional<PropValue>, AnimError> eval_channel_at(std::span<const Key> keys, const PropDef& def,
                                                            double time);

}  // namespace stage
