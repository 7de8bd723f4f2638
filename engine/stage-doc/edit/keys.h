// Reads and changes the keys of a property.
#pragma once

#include "stage-anim/error.h"
#include "stage-doc/edit/address.h"

namespace stage {

// Returns an empty list if there is no channel.
std::span<const Key> read_channel_keys(const Project& project, const PropAddress& address);
// Replaces all existing keys. If there are no new ones, the channel is removed.
EditResult store_channel_keys(Project& project, const PropAddress& address, std::vector<Key> keys);

// The time of a key as the command gave it, and as it is stored. An existing key may be at either.
struct KeyTime {
    double given = 0, checked = 0;
};
Result<KeyTime, EditError> check_key_time(const CommandContext& context, std::string_view what, double time);
std::optional<size_t> find_key_near(std::span<const Key> keys, KeyTime time);
Result<size_t, EditError> find_key_or_no_key(std::span<const Key> keys, KeyTime time,
                                             const PropAddress& address);
// Inserts it after all keys with earlier times.
void insert_key(std::vector<Key>& keys, Key key);

EditError key_edit_error(const PropAddress& address, const AnimError& error);

// Reports what happened to a curve. The deviation is only used if the curve changed.
void push_curve_report(CommandContext& context, const PropAddress& address, bool inserted, double time,
                       bool changed, std::optional<double> deviation);
// How far the edit of a key moved the curve between its neighbours, or nothing if that can't be measured.
Result<std::optional<double>, EditError> compare_channel_curves(const PropAddress& address,
                                                                std::span<const Key> old_keys,
                                                                std::span<const Key> new_keys, size_t edited);

}  // namespace stage
