/*
 * Compares the clips before and after an edit and refuses the edit if it breaks a lock. A first
 * pass over the old clips checks the locked ones and collects their links. The second pass needs
 * that complete collection, since a linked clip may come before the locked one in the list. Clips
 * are matched by id, so reordering alone breaks no lock.
 */
#include "composition/locks.h"

#include <algorithm>
#include <map>

#include "base/json/member.h"
#include "base/message.h"
#include "composition/editor_scene.h"

namespace app {

using namespace stage;
using Object = JsonValue::Object;
using Array = JsonValue::Array;

bool is_same_value(const JsonValue& a, const JsonValue& b) {
    // A number equals only another number: if the other side isn't one, its result is empty and
    // the comparison fails.
    if (const auto number = a.number()) return number == b.number();
    if (const auto* one = a.get<Array>(), *other = b.get<Array>(); one && other)
        return std::ranges::equal(*one, *other, is_same_value);
    const auto *one = a.get<Object>(), *other = b.get<Object>();
    if (!one || !other) return a == b;
    return std::ranges::equal(*one, *other, [](const auto& mine, const auto& its) {
        return mine.first == its.first && is_same_value(mine.second, its.second);
    });
}

SceneAnswer<void> check_locks(const JsonValue& before, const JsonValue& after) {
    const Array &old = list_at(before, {"tracks"}), &now = list_at(after, {"tracks"});
    const auto refusal = [](const JsonValue& locked) {
        const std::string_view name = text_at(locked, {"label"}, text_at(locked, {"id"}));
        return fail(fill("“{}” 클립이 잠겨 있습니다. 먼저 잠금을 푸세요", name));
    };
    std::map<std::string_view, const JsonValue*> links;  // the locked clip of each
    for (const JsonValue& clip : old) {
        if (!flag_at(clip, {"locked"})) continue;
        const JsonValue* is = find_by_id(now, text_at(clip, {"id"}));
        // An edit may unlock a clip and change it at once. Such a clip no longer holds its linked
        // clips either.
        if (is && !flag_at(*is, {"locked"})) continue;
        if (!is || !is_same_value(*is, clip)) return refusal(clip);
        if (const auto link = text_at(clip, {"link_id"}); !link.empty()) links.emplace(link, &clip);
    }
    for (const JsonValue& clip : old) {
        // Empty links were not collected, so clips without a link are skipped here.
        const auto held = links.find(text_at(clip, {"link_id"}));
        if (held == links.end()) continue;
        const JsonValue* is = find_by_id(now, text_at(clip, {"id"}));
        const auto stays = [&](std::string_view name) {
            return json_at(*is, {name}).number() == json_at(clip, {name}).number();
        };
        if (!is || !stays("start_frame") || !stays("end_frame")) return refusal(*held->second);
    }
    return {};
}

}  // namespace app
