// The value of an animated property at any time.
#pragma once

#include "stage-anim/curve/easing.h"
#include "stage-anim/error.h"
#include "stage-core/value/prop_def.h"

namespace stage {

// Nothing, a key's own value, which isn't copied, or a value between two keys.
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
    // The value for keeps. There must be one.
    PropValue take() && {
        if (PropValue* made = std::get_if<PropValue>(&value_)) return std::move(*made);
        return *std::get<const PropValue*>(value_);
    }
    PropValue* made() { return std::get_if<PropValue>(&value_); }

  private:
    std::variant<const PropValue*, PropValue> value_ = nullptr;
};

// The parts of a sample's checks, for edits.
Result<void, AnimError> check_channel_def(const PropDef& def);
Result<void, AnimError> check_sample_time(double time);
// How far a time has come between two others, within 0 to 1.
double segment_fraction(double from, double to, double time);

// Without any check: the keys ascend and the time is finite.
Sample sample_keys(std::span<const Key> keys, double time);

// A channel that passed its checks, ready to be sampled often and from many threads. It refers to its keys
// and their definition, which must outlive it unchanged.
struct CheckedChannel {
    // What a sample needs of a key, solved once and close together in memory.
    struct Step {
        double number = 0;  // the key's value in a channel of numbers
        Easing easing;      // towards the next key
    };

    std::span<const Key> keys;
    const PropDef* def = nullptr;  // none: samples aren't brought into any range
    ValueKind kind = ValueKind::Number;
    std::vector<double> times;
    std::vector<Step> steps;
};
Result<CheckedChannel, AnimError> new_checked_channel(std::span<const Key> keys, const PropDef& def);
Result<CheckedChannel, AnimError> new_checked_channel(std::span<const Key> keys, ValueKind kind);

// Holds nothing only when there are no keys.
Result<Sample, AnimError> sample_channel_checked(const CheckedChannel& channel, double time);
// The same for a channel of numbers that has keys.
Result<double, AnimError> sample_number_checked(const CheckedChannel& channel, double time);

// Runs every check: for a single question. Nothing when there are no keys.
Result<std::optional<PropValue>, AnimError> eval_channel_at(std::span<const Key> keys, const PropDef& def,
                                                            double time);

}  // namespace stage
