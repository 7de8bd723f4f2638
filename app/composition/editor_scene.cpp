/*
 * Helpers for the JSON that edits work on: a strict read of whole numbers, a three-way merge and a
 * lookup by id. The merge calls itself for nested objects.
 */
#include "composition/editor_scene.h"

#include <algorithm>

#include "base/json/member.h"

namespace app {

using namespace stage;

std::optional<int64_t> whole_member(const JsonValue& object, std::string_view name) {
    const JsonValue& member = json_at(object, {name});
    // An unsigned number above INT64_MAX wouldn't fit the result, so it counts as missing.
    const bool is_whole =
        member.get<int64_t>() || (member.get<uint64_t>() && *member.get<uint64_t>() <= INT64_MAX);
    return is_whole ? std::optional(whole_at(object, {name})) : std::nullopt;
}

JsonValue join_members(const JsonValue& now, const JsonValue& before, const JsonValue& after) {
    if (after == before) return now;
    const auto *own = now.get<JsonValue::Object>(), *was = before.get<JsonValue::Object>(),
               *next = after.get<JsonValue::Object>();
    // Anything but three objects can't be split, so the edit wins over a change made meanwhile,
    // also for whole lists.
    if (now == before || !own || !was || !next) return after;
    JsonValue::Object joined = *own;
    // A member that the edit removed goes only if nobody has changed it since `before`.
    for (const auto& [name, value] : *was) {
        if (!next->contains(name) && json_at(now, {name}) == value) joined.erase(name);
    }
    for (const auto& [name, value] : *next) {
        const JsonValue* old = was->get(name);
        if (!old || *old != value)
            joined[name] = join_members(json_at(now, {name}), json_at(before, {name}), value);
    }
    return joined;
}

const JsonValue* find_by_id(const JsonValue::Array& list, std::string_view id) {
    const auto found = std::ranges::find_if(list, [&](const JsonValue& each) {
        const auto* own = json_at<std::string>(each, {"id"});
        return own && *own == id;
    });
    return found == list.end() ? nullptr : &*found;
}
JsonValue* find_by_id(JsonValue::Array& list, std::string_view id) {
    return const_cast<JsonValue*>(find_by_id(std::as_const(list), id));
}

}  // namespace app
