// A tool of the timeline editor for agents.
//
//     constexpr EditorToolRow rows[] = {{"get_scene_info", get_scene_info}, …};
#pragma once

#include <span>

#include "stage_session/tool.h"

namespace app {

template <class T>
using EditorToolAnswer = stage::Result<T, std::string>;  // the error is a text for the agent

struct EditorToolResult {
    std::vector<ToolItem> content;
    std::string summary = {};  // for the log of calls
};

struct EditorToolRow {
    std::string_view name;
    EditorToolAnswer<EditorToolResult> (*run)(App& app, const stage::JsonValue& args);
};

}  // namespace app
