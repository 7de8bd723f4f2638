// Opens another project in the editor.
#pragma once

#include "editor_mcp/editor_tool.h"

namespace app {

// Without a page, this only changes the state; an open page loads the project and reports it. `label` appears
// in its history.
EditorToolAnswer<void> switch_editor_project(App& app, const std::string& id, std::string_view label);

}  // namespace app
