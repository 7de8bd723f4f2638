// Operations on single keys.
#include "stage-doc/edit/keys.h"

#include "stage-anim/edit/key_edit.h"
#include "stage-doc/edit/limits.h"
#include "stage-doc/edit/ops/ops.h"

namespace stage {
namespace {

// Blames the address's target, so that errors about a key name the object that owns the property.
std::unexpected<edit_error::Invalid> refuse(const PropAddress& address, const char* reason) {
    return fail(edit_error::Invalid{address.target, reason});
}

// How a new key leads to the next if there was no curve to follow.
Interp default_interp(ValueKind kind) {
    // These kinds have no values in between, so the key holds until the next one.
    if (kind == ValueKind::Bool || kind == ValueKind::Text) return interp::Hold();
    return interp::Linear();
}

// A key as set_key describes it, with its value checked.
struct GivenKey {
    // A field left unset keeps whatever the key already has; see assign_given.
    std::optional<PropValue> value;
    std::optional<Interp> interp;
    std::optional<Tangent> tangent;
};

void assign_given(const GivenKey& given, Key& key) {
    if (given.value) key.value = *given.value;
    if (given.interp) key.interp = *given.interp;
    if (given.tangent) key.tangent = *given.tangent;
}

EditResult change_key(const PropAddress& address, const GivenKey& given, Key& key) {
    // Only changing an existing key needs this check. When a key is added, a command without any
    // fields is still useful, because it puts a key on the curve as it is.
    if (!given.value && !given.interp && !given.tangent) {
        return refuse(address, "바꿀 칸이 하나도 없다(value, interp, tangent)");
    }
    assign_given(given, key);
    return {};
}

// Adds a key at a time that has none yet, and returns the whole list.
Result<std::vector<Key>, EditError> add_key(CommandContext& context, const PropAddress& address,
                                            const GivenKey& given, double time) {
    std::span<const Key> old_keys = read_channel_keys(context.project(), address);
    // First tries to place a key on the existing curve, which needs keys on both sides of the
    // time. The old list isn't touched, so it can be compared with the result later.
    auto inserted = insert_key_on_curve(old_keys, *address.def, time);
    if (!inserted) {
        const AnimError::What& what = inserted.error().what;
        // These two errors only mean that there is no curve at this time, so the key can still be
        // built from the command. Other errors are passed on.
        bool is_outside = std::holds_alternative<AnimError::NoKeys>(what) ||
                          std::holds_alternative<AnimError::OutsideKeys>(what);
        if (!is_outside) return fail(key_edit_error(address, inserted.error()));
        // With keys at 1 and 3, a key at 2 can take its value from the curve, but one at 5 has to
        // bring its own.
        if (!given.value) return refuse(address, "두 키 사이가 아니라 곡선 값이 없다. value를 적는다");
        std::vector<Key> keys(old_keys.begin(), old_keys.end());
        insert_key(keys, {time, *given.value, given.interp.value_or(default_interp(address.def->kind)),
                          given.tangent.value_or(Tangent::Broken)});
        return keys;
    }

    std::vector<Key>& keys = inserted->keys;
    // The key is looked up by time because its fields still have to be overwritten with those
    // given.
    std::optional<size_t> index = find_key_at_time(keys, time);
    if (!index) return refuse(address, "넣은 키를 찾지 못했다");
    Key& key = keys[*index];
    // Must be worked out before assign_given, which overwrites the values compared here. A given
    // tangent alone doesn't count as leaving the curve.
    bool leaves_curve =
        (given.value && *given.value != key.value) || (given.interp && *given.interp != key.interp);
    assign_given(given, key);
    if (leaves_curve) {
        // The error measured during insertion no longer holds once the key's value or
        // interpolation differs, so the old and new lists are compared afresh. Otherwise the
        // insertion's own outcome is reported.
        auto deviation = TRY(compare_channel_curves(address, old_keys, keys, *index));
        push_curve_report(context, address, true, time, true, deviation);
    } else {
        push_curve_report(context, address, true, time, inserted->outcome != CurveOutcome::Kept,
                          inserted->max_error);
    }
    // `keys` is a reference into `inserted`, so without the explicit move the list would be
    // copied.
    return std::move(keys);
}

// The key that a command refers to, in a copy of its list.
struct FoundKey {
    PropAddress address;
    // The index belongs to this list. Changes made through key() reach the project only when the
    // list is stored.
    std::vector<Key> keys;
    size_t index = 0;
    Key& key() { return keys[index]; }
};
// Shared by the commands that need a key to exist already. It resolves the path, checks the time
// and fails if no key is found there.
Result<FoundKey, EditError> find_key(const CommandContext& context, std::string_view op, const PropPath& path,
                                     double time) {
    PropAddress address = TRY(resolve_key_path(context, path));
    KeyTime key_time = TRY(check_key_time(context, op, time));
    std::span<const Key> keys = read_channel_keys(context.project(), address);
    size_t index = TRY(find_key_or_no_key(keys, key_time, address));
    return FoundKey{std::move(address), {keys.begin(), keys.end()}, index};
}

}  // namespace

template <>
EditResult run_command(CommandContext& context, const command::SetKey& command) {
    Project& project = context.project();
    PropAddress address = TRY(resolve_key_path(context, command.path));
    KeyTime time = TRY(check_key_time(context, "set_key", command.time));
    GivenKey given = {{}, command.interp, command.tangent};
    if (command.value) given.value = TRY(check_value(address.target, *address.def, *command.value));

    std::span<const Key> known = read_channel_keys(project, address);
    std::vector<Key> keys;
    // A key near the given time is changed and keeps its own exact time. Only when there is none
    // is a key added, at the checked time.
    if (auto index = find_key_near(known, time)) {
        keys.assign(known.begin(), known.end());
        TRY(change_key(address, given, keys[*index]));
    } else {
        keys = TRY(add_key(context, address, given, time.checked));
    }
    return store_channel_keys(project, address, std::move(keys));
}

template <>
EditResult run_command(CommandContext& context, const command::RemoveKey& command) {
    FoundKey found = TRY(find_key(context, "remove_key", command.path, command.time));
    auto removed = remove_key_on_curve(found.keys, found.address.def->kind, found.index);
    if (!removed) return fail(key_edit_error(found.address, removed.error()));
    // A removal whose effect on the curve wasn't measured has no error to report, so the report is
    // left out.
    if (removed->outcome != CurveOutcome::Unmeasured) {
        // The removed key's time comes from found.keys, which still contains it; the list without
        // it is in removed->keys.
        push_curve_report(context, found.address, false, found.key().time,
                          removed->outcome != CurveOutcome::Kept, removed->max_error);
    }
    return store_channel_keys(context.project(), found.address, std::move(removed->keys));
}

template <>
EditResult run_command(CommandContext& context, const command::MoveKey& command) {
    PropAddress address = TRY(resolve_key_path(context, command.path));
    KeyTime time = TRY(check_key_time(context, "move_key", command.time));
    double to = TRY(check_time(context, "move_key", command.to));
    std::span<const Key> known = read_channel_keys(context.project(), address);
    std::vector<Key> keys(known.begin(), known.end());
    auto at = keys.begin() + ptrdiff_t(TRY(find_key_or_no_key(keys, time, address)));
    // The key is taken out before the target time is searched, so it can't collide with itself
    // when it moves only slightly or not at all. All of this happens in a copy, so a collision
    // with another key leaves the project as it was.
    Key key = std::move(*at);
    keys.erase(at);
    if (find_key_at_time(keys, to)) return fail(edit_error::KeyExists{address.target, address.label(), to});
    key.time = to;
    // The move may carry the key past its neighbours, so it is inserted anew to keep the list in
    // order of time.
    insert_key(keys, std::move(key));
    return store_channel_keys(context.project(), address, std::move(keys));
}

template <>
EditResult run_command(CommandContext& context, const command::SetKeyInterp& command) {
    FoundKey found = TRY(find_key(context, "set_key_interp", command.path, command.time));
    // Changes the copy only; the store below makes it take effect. Unlike set_key, this pushes no
    // curve report.
    found.key().interp = command.interp;
    return store_channel_keys(context.project(), found.address, std::move(found.keys));
}

template <>
EditResult run_command(CommandContext& context, const command::SetKeyTangent& command) {
    FoundKey found = TRY(find_key(context, "set_key_tangent", command.path, command.time));
    found.key().tangent = command.tangent;
    return store_channel_keys(context.project(), found.address, std::move(found.keys));
}

}  // namespace stage
