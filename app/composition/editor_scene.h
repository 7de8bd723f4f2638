// The open scene as agents edit it. Every edit is a pure function of such a scene, so it can be repeated if
// somebody else has changed the scene in the meantime.
#pragma once

#include <optional>

#include "composition/composition.h"

namespace app {

// The state of the editor that isn't part of the scene.
struct EditorView {
    std::string active_job_id = "__blank__";  // the open project or analysed video
    std::optional<std::string> selected_track_id = {}, active_screen_id = "screen-1";
    int64_t current_frame = 0;
    bool playing = false;
    std::string view_mode = "render";
    bool operator==(const EditorView&) const = default;
};

struct EditorScene {
    stage::JsonValue composition;
    EditorView view = {};
};

// The reply to an agent's edit. If an edit fails, its scene is thrown away.
using EditAnswer = SceneAnswer<stage::JsonValue::Object>;

inline stage::JsonValue text_or_null(const std::optional<std::string>& text) {
    return text ? stage::JsonValue(*text) : stage::JsonValue();
}

// Returns a member if it is a whole number that fits the type.
std::optional<int64_t> whole_member(const stage::JsonValue& object, std::string_view name);
// Returns a member as an object or a list. A missing one or one of another type is replaced by an empty one.
template <class T>
T& made_member(stage::JsonValue& object, std::string_view name) {
    if (!object.get<stage::JsonValue::Object>()) object = stage::JsonValue::Object();
    stage::JsonValue& member = (*object.get<stage::JsonValue::Object>())[name];
    if (!member.get<T>()) member = T();
    return *member.get<T>();
}

// Merges two changes of `before`: the edit that made `after`, and what has made `now` of it in the meantime.
// Each member is taken from the side that changed it.
stage::JsonValue join_members(const stage::JsonValue& now, const stage::JsonValue& before,
                              const stage::JsonValue& after);

// Returns the first element with this id, or nullptr.
stage::JsonValue* find_by_id(stage::JsonValue::Array& list, std::string_view id);
const stage::JsonValue* find_by_id(const stage::JsonValue::Array& list, std::string_view id);

// Finds an id that the list doesn't have yet. Ids are made from the time and repeat after `count`
// milliseconds, so the next free one is taken. `name` turns a number below `count` into an id.
template <class Name>
std::string free_id(const stage::JsonValue::Array& list, uint64_t now, uint64_t count, Name name) {
    for (;; ++now) {
        std::string id = name(now % count);
        if (!find_by_id(list, id)) return id;
    }
}

}  // namespace app
