// The open scene as agents change it: each of their edits is a pure function on one of these, so it can run
// again when somebody else has changed the scene meanwhile.
#pragma once

#include <optional>

#include "composition/composition.h"

namespace app {

// What the editor shows beside the scene itself.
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

// What an agent is told of its edit. After a failure the scene is thrown away.
using EditAnswer = SceneAnswer<stage::JsonValue::Object>;

inline stage::JsonValue text_or_null(const std::optional<std::string>& text) {
    return text ? stage::JsonValue(*text) : stage::JsonValue();
}

// A member that is a whole number of the signed range.
std::optional<int64_t> whole_member(const stage::JsonValue& object, std::string_view name);
// That member as an object or a list. Anything else there is replaced by an empty one.
template <class T>
T& made_member(stage::JsonValue& object, std::string_view name) {
    if (!object.get<stage::JsonValue::Object>()) object = stage::JsonValue::Object();
    stage::JsonValue& member = (*object.get<stage::JsonValue::Object>())[name];
    if (!member.get<T>()) member = T();
    return *member.get<T>();
}

// `after` was made out of `before`, which has become `now` meanwhile: what only one of them changed is taken
// from it.
stage::JsonValue join_members(const stage::JsonValue& now, const stage::JsonValue& before,
                              const stage::JsonValue& after);

// The first element with that id, or nullptr.
stage::JsonValue* find_by_id(stage::JsonValue::Array& list, std::string_view id);
const stage::JsonValue* find_by_id(const stage::JsonValue::Array& list, std::string_view id);

// Names after the clock repeat after some time, so they go on to the next that is free. `name` makes one out
// of a number below `count`.
template <class Name>
std::string free_id(const stage::JsonValue::Array& list, uint64_t now, uint64_t count, Name name) {
    for (;; ++now) {
        std::string id = name(now % count);
        if (!find_by_id(list, id)) return id;
    }
}

}  // namespace app
