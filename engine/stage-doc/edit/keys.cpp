/*
 * Reads, checks and replaces the list of keys that animates one property. The address decides
 * where that list lives: with a character range it is an entry in the layer's char_channels,
 * otherwise a channel of the owner looked up by property name. An edit can read the keys, resolve
 * a time with check_key_time, find or insert a key in its own copy, and hand the whole list to
 * store_channel_keys, which checks it before writing. The last two functions measure how far an
 * edit moved the curve and record that in the context.
 */
#include "stage-doc/edit/keys.h"

#include <algorithm>
#include <cmath>

#include "base/message.h"
#include "stage-anim/edit/curve_change.h"
#include "stage-anim/sample/checked.h"
#include "stage-doc/edit/limits.h"

namespace stage {
namespace {

// The range must match exactly: a channel for characters 0 to 3 is not the one for 0 to 5. The
// lambda keeps `prop` as a view, so the text must outlive the search.
auto addresses(const CharRange& chars, std::string_view prop) {
    return [chars, prop](const CharChannel& channel) {
        return channel.prop == prop && channel.start == chars.start && channel.end == chars.end;
    };
}

EditResult check_keys(const PropAddress& address, std::span<const Key> keys) {
    auto refuse = [&](std::string reason) {
        return fail(edit_error::BadKeys{address.target, address.label(), std::move(reason)});
    };
    if (auto checked = check_key_interps(keys, address.def->kind); !checked) {
        return refuse(fmt_key_error(checked.error()));
    }
    // Values are checked key by key so that the message can give the index of the first bad one,
    // counted from 0.
    for (size_t i = 0; i < keys.size(); ++i) {
        auto checked = check_prop_value(*address.def, keys[i].value);
        if (!checked) return refuse(fill("키 {}: {}", i, fmt_value_error(checked.error())));
    }
    return {};
}

}  // namespace

// The span borrows the project's own storage. Copy the keys before editing them, since storing a
// new list replaces what it points to.
std::span<const Key> read_channel_keys(const Project& project, const PropAddress& address) {
    if (address.chars) {
        const std::vector<CharChannel>& channels = layer_at(project, address.layer).char_channels;
        auto channel = std::ranges::find_if(channels, addresses(*address.chars, address.prop));
        return channel == channels.end() ? std::span<const Key>() : channel->keys;
    }
    const Channel* channel = channels_of(project, address).get(address.prop);
    return channel ? std::span(channel->keys) : std::span<const Key>();
}

EditResult store_channel_keys(Project& project, const PropAddress& address, std::vector<Key> keys) {
    // Checked before anything is touched, so a refused list leaves the project as it was.
    TRY(check_keys(address, keys));
    if (address.chars) {
        change_layer(project, address.layer, [&](DocLayer& layer) {
            // Erasing first makes this a replacement, and with no new keys the erasure alone
            // removes the channel.
            std::erase_if(layer.char_channels, addresses(*address.chars, address.prop));
            if (keys.empty()) return;
            // A layer's canonical form, which it has after every command, keeps these in order.
            layer.char_channels.push_back(
                {address.prop, address.chars->start, address.chars->end, std::move(keys)});
        });
        return {};
    }
    change_owner(project, address, [&](auto& owner) {
        if (keys.empty()) {
            owner.channels.erase(address.prop);
        } else {
            owner.channels[address.prop].keys = std::move(keys);
        }
    });
    return {};
}

Result<KeyTime, EditError> check_key_time(const CommandContext& context, std::string_view what, double time) {
    return KeyTime{time, TRY(check_time(context, what, time))};
}

// The given time wins if both match. Trying it first finds a key that lies off the frames even
// while the batch snaps: if 0.52 is snapped to 0.5, a key at 0.52 is preferred to one at 0.5.
std::optional<size_t> find_key_near(std::span<const Key> keys, KeyTime time) {
    if (auto index = find_key_at_time(keys, time.given)) return index;
    return find_key_at_time(keys, time.checked);
}

Result<size_t, EditError> find_key_or_no_key(std::span<const Key> keys, KeyTime time,
                                             const PropAddress& address) {
    if (auto index = find_key_near(keys, time)) return *index;
    return fail(edit_error::NoKey{address.target, address.label(), time.given});
}

// The keys must already be sorted by time. A key with an equal time doesn't stop the insertion;
// the new one goes in front of it.
void insert_key(std::vector<Key>& keys, Key key) {
    auto at = std::ranges::lower_bound(keys, key.time, {}, &Key::time);
    keys.insert(at, std::move(key));
}

// A clash of times keeps its own error with the time in it, while the other errors are reduced to
// text.
EditError key_edit_error(const PropAddress& address, const AnimError& error) {
    if (auto* exists = std::get_if<AnimError::KeyExists>(&error.what)) {
        return edit_error::KeyExists{address.target, address.label(), exists->time};
    }
    return edit_error::BadKeys{address.target, address.label(), fmt_anim_error(error)};
}

void push_curve_report(CommandContext& context, const PropAddress& address, bool inserted, double time,
                       bool changed, std::optional<double> deviation) {
    // An infinite or NaN deviation is left out of the report. `kept` still tells an unchanged
    // curve from one that changed but couldn't be measured.
    bool is_measured = changed && deviation && std::isfinite(*deviation);
    context.curves.push_back({.command = context.command,
                              .target = address.target,
                              .prop = address.label(),
                              .time = time,
                              .inserted = inserted,
                              .kept = !changed,
                              .max_error = is_measured ? deviation : std::nullopt});
}

// `edited` is an index into `new_keys`, which must not be empty.
Result<std::optional<double>, EditError> compare_channel_curves(const PropAddress& address,
                                                                std::span<const Key> old_keys,
                                                                std::span<const Key> new_keys,
                                                                size_t edited) {
    auto checked = [&](auto result) -> Result<typename decltype(result)::value_type, EditError> {
        if (!result) return fail(key_edit_error(address, result.error()));
        return *std::move(result);
    };
    CheckedChannel before = TRY(checked(new_checked_channel(old_keys, *address.def)));
    CheckedChannel after = TRY(checked(new_checked_channel(new_keys, *address.def)));

    // Only the spans next to the edited key are compared. With five keys and `edited` 2, these are
    // keys 1 to 3; with `edited` 0, keys 0 and 1.
    size_t first = edited == 0 ? 0 : edited - 1, last = std::min(edited + 1, new_keys.size() - 1);
    std::vector<double> times;
    for (size_t i = first; i <= last; ++i) times.push_back(new_keys[i].time);
    double start = times.front(), end = times.back();
    // Adds 65 evenly spaced times, both ends included: from 1 to 3 seconds the step is 0.03125.
    // The key times added above are sampled too, as they may fall between these steps.
    for (int k = 0; k <= 64; ++k) times.push_back(start + (end - start) * k / 64);

    double largest = 0;
    for (double time : times) {
        Sample a = TRY(checked(sample_channel_checked(before, time)));
        Sample b = TRY(checked(sample_channel_checked(after, time)));
        if (*a == *b) continue;
        // Other kinds have no distance, so their first difference ends the comparison without a
        // result. If they never differ, the result is 0.
        bool has_measure = address.def->kind == ValueKind::Number || address.def->kind == ValueKind::Color;
        if (!has_measure) return std::nullopt;
        largest = std::max(largest, prop_value_distance(*a, *b));
    }
    return std::isfinite(largest) ? std::optional(largest) : std::nullopt;
}

}  // namespace stage
