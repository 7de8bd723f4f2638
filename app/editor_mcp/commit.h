// How a tool changes the open scene: a pure function on the program's copy, checked, stored, and then shown.
#pragma once

#include <functional>

#include "editor_mcp/editor_tool.h"

namespace app {

struct EditorScene {
    stage::JsonValue composition;
    std::vector<std::string> selection = {};
    int64_t frame = 0;
};

// May run again, when the user has changed the scene meanwhile.
using SceneEdit = std::function<EditorToolAnswer<void>(EditorScene& scene)>;

// `label` names the step in the history.
EditorToolAnswer<EditorScene> commit_editor_composition(App& app, std::string_view label,
                                                        const SceneEdit& edit);

}  // namespace app
