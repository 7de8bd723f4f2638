// Changes the open scene. A tool passes a pure function, which changes the program's copy. The result is
// checked, stored and then shown.
//
//     auto answer = TRY(commit_editor_composition(app, {"클립 삭제"}, [&](EditorScene& scene) {
//         return delete_clip(scene, id);
//     }));
#pragma once

#include <functional>

#include "composition/editor_scene.h"
#include "editor_mcp/editor_tool.h"

namespace app {

struct EditorStep {
    std::string_view label;     // shown in the history
    bool keeps_history = true;  // stores the scene, and a version of what it was before
    bool seeks = false;         // the page goes to the current frame
    bool selects = false;       // the page selects the clip, replacing the user's selection
    bool replaces = false;      // makes another film, without what was locked in the last one
};
// May be called again if the user has changed the scene meanwhile.
using SceneEdit = std::function<EditAnswer(EditorScene& scene)>;

// Returns the answer of `edit`. If the scene couldn't be saved, the edit is still valid, and "save_error"
// gives the reason.
EditorToolAnswer<stage::JsonValue::Object> commit_editor_composition(App& app, const EditorStep& step,
                                                                     const SceneEdit& edit);

// The page sends its current state before it answers, and has then taken over all edits until now. Returns
// false if there is no page.
bool refresh_editor_state(App& app);
// For an agent that opens another layered film: what the user is typing still belongs to the old one. When
// that has been left, its selection and dialogs go.
void enter_typed_in_film(App& app);
void leave_film(App& app);

// Stores a version of the scene before an agent changes it, but at most once in two minutes. Without a
// `composition` the stored one is used.
void snapshot_before_ai_edit(App& app, const std::string& job_id, const stage::JsonValue* composition);
// Makes the next edit store a version in any case.
void clear_ai_snapshot_record(App& app);

// Formats an answer in the way of the timeline's tools.
EditorToolResult editor_tool_text_result(const stage::JsonValue& value, std::string summary);

}  // namespace app
