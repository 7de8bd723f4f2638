// The keys of an addressed property.
#pragma once

#include "stage-anim/error.h"
#include "stage-doc/edit/address.h"

namespace stage {

// None where there is no channel.
std::span<const Key> read_channel_keys(const Project& project, const PropAddress& address);
// In place of all that were there. A channel without keys doesn't stay.
EditResult store_channel_keys(Project& project, const PropAddress& address, std::vector<Key> keys);

// The time that a command gives for a key, and where that goes. A key may stand at either.
struct KeyTime {
    double given = 0, checked = 0;
};
Result<KeyTime, EditError> check_key_time(const CommandContext& context, std::string_view what, double time);
std::optional<size_t> find_key_near(std::span<const Key> keys, KeyTime time);
Result<size_t, EditError> find_key_or_no_key(std::span<const Key> keys, KeyTime time,
                                             const PropAddress& address);
// Behind all keys of earlier times.
void insert_key(std::vector<Key>& keys, Key key);

EditError key_edit_error(const PropAddress& address, const AnimError& error);

// Notes what became of a curve; a deviation counts only for one that changed.
void push_curve_report(CommandContext& context, const PropAddress& address, bool inserted, double time,
                       bool changed, std::optional<double> deviation);
// How far the edit of one key moved the curve between its neighbours; none when that has no measure.
Result<std::optional<double>, EditError> compare_channel_curves(const PropAddress& address,
                                                                std::span<const Key> old_keys,
                                                                std::span<const Key> new_keys, size_t edited);

}  // namespace stage
