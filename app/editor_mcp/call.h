// Calls a tool of the timeline editor.
#pragma once

#include "editor_mcp/editor_tool.h"

namespace app {

// May wait for the page, so never call it on the main thread. `session` is the conversation's, or null.
// `client` names the agent's connection if it has one: its next edit is refused once if the user has opened
// another film in the meantime.
EditorToolAnswer<EditorToolResult> editor_mcp_call_tool(App& app, std::string_view name,
                                                        stage::JsonValue args,
                                                        const stage::JsonValue& session,
                                                        const std::string& client = {});

// All tools that have code. A test ensures that timeline_tools.json describes the same ones.
std::vector<std::string_view> editor_tool_names();

}  // namespace app
