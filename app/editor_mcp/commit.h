// How a tool changes the open scene: a pure function on the program's copy, checked, stored, and then shown.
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
    std::string_view label;     // in the history
    bool keeps_history = true;  // keeps a version of what was there, and stores the scene
    bool seeks = false;         // the page goes to the frame
    bool selects = false;       // and shows the clip, whatever the user has chosen
};
// May run again, when the user has changed the scene meanwhile.
using SceneEdit = std::function<EditAnswer(EditorScene& scene)>;

// Answers what `edit` does. Where the scene couldn't be saved the edit stands, and "save_error" says why.
EditorToolAnswer<stage::JsonValue::Object> commit_editor_composition(App& app, const EditorStep& step,
                                                                     const SceneEdit& edit);

// Keeps a version of the scene that an agent is about to change, but only one in two minutes of its work. Of
// none given, the stored one.
void snapshot_before_ai_edit(App& app, const std::string& job_id, const stage::JsonValue* composition);
// The next edit keeps one again.
void clear_ai_snapshot_record(App& app);

// As the tools of the timeline answer.
EditorToolResult editor_tool_text_result(const stage::JsonValue& value, std::string summary);

}  // namespace app
