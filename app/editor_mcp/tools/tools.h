// The tools of the timeline editor. Each has a row in call.cpp or forwarded.cpp.
#pragma once

#include "editor_mcp/editor_tool.h"

namespace app {

using EditorToolReply = EditorToolAnswer<EditorToolResult>;

// Reading
EditorToolReply get_editor_status(App& app, const stage::JsonValue& args);
EditorToolReply get_scene_info(App& app, const stage::JsonValue& args);
EditorToolReply get_node_info(App& app, const stage::JsonValue& args);
EditorToolReply look(App& app, const stage::JsonValue& args);
EditorToolReply list_modules(App& app, const stage::JsonValue& args);
EditorToolReply list_projects_and_models(App& app, const stage::JsonValue& args);
EditorToolReply get_video_blueprint(App& app, const stage::JsonValue& args);

// Editing the program's copy
EditorToolReply control_viewport(App& app, const stage::JsonValue& args);
EditorToolReply manage_screens(App& app, const stage::JsonValue& args);
EditorToolReply create_wireframe_slot(App& app, const stage::JsonValue& args);
EditorToolReply upsert_node(App& app, const stage::JsonValue& args);
EditorToolReply delete_node(App& app, const stage::JsonValue& args);
EditorToolReply set_keyframes(App& app, const stage::JsonValue& args);
EditorToolReply apply_scene_json(App& app, const stage::JsonValue& args);

// Modules
EditorToolReply save_custom_module(App& app, const stage::JsonValue& args);
EditorToolReply check_module_code(App& app, const stage::JsonValue& args);
EditorToolReply get_module_contract(App& app, const stage::JsonValue& args);

// Work by models, which takes minutes
EditorToolReply ai_invoke_editor_agent(App& app, const stage::JsonValue& args);

// Carried out by the page
EditorToolReply edit_history(App& app, const stage::JsonValue& args);
EditorToolReply export_project(App& app, const stage::JsonValue& args);
// The page does the same for its buttons. These tools have their rows in forwarded.cpp.
EditorToolReply forward_editor_tool(App& app, std::string_view name, stage::JsonValue args);
std::vector<std::string_view> forwarded_tool_names();

}  // namespace app
