// Another project in the editor.
#pragma once

#include "editor_mcp/editor_tool.h"

namespace app {

// Without a page this is all that happens; an open one goes there, and tells of it. `label` is for its
// history.
EditorToolAnswer<void> switch_editor_project(App& app, const std::string& id, std::string_view label);

}  // namespace app
