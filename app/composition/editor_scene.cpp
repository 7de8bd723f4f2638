#include "composition/editor_scene.h"

#include <algorithm>

#include "base/json/member.h"

namespace app {

using namespace stage;

std::optional<int64_t> whole_member(const JsonValue& object, std::string_view name) {
    const JsonValue& member = json_at(object, {name});
    const bool is_whole =
        member.get<int64_t>() || (member.get<uint64_t>() && *member.get<uint64_t>() <= INT64_MAX);
    return is_whole ? std::optional(whole_at(object, {name})) : std::nullopt;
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
