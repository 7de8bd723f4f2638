// One call of a tool of the timeline editor.
#pragma once

#include "editor_mcp/editor_tool.h"

namespace app {

// Waits for the page where it needs one, so never on the main thread. `session` is the conversation's, null
// without one.
EditorToolAnswer<EditorToolResult> editor_mcp_call_tool(App& app, std::string_view name,
                                                        stage::JsonValue args,
                                                        const stage::JsonValue& session);

}  // namespace app
