#include "editor_mcp/call.h"

#include <algorithm>

#include "base/json/member.h"
#include "base/message.h"
#include "editor_mcp/arguments.h"
#include "editor_mcp/catalogue.h"
#include "editor_mcp/commit.h"
#include "editor_mcp/tools/tools.h"

namespace app {

using namespace stage;

namespace {

constexpr EditorToolRow rows[] = {
    {"get_editor_status", get_editor_status},
    {"get_scene_info", get_scene_info},
    {"get_node_info", get_node_info},
    {"look", look},
    {"list_modules", list_modules},
    {"list_projects_and_models", list_projects_and_models},
    {"get_video_blueprint", get_video_blueprint},
    {"control_viewport", control_viewport},
    {"manage_screens", manage_screens},
    {"create_wireframe_slot", create_wireframe_slot},
    {"upsert_node", upsert_node},
    {"delete_node", delete_node},
    {"set_keyframes", set_keyframes},
    {"apply_scene_json", apply_scene_json},
    {"save_custom_module", save_custom_module},
    {"check_module_code", check_module_code},
    {"get_module_contract", get_module_contract},
    {"ai_invoke_editor_agent", ai_invoke_editor_agent},
    {"edit_history", edit_history},
    {"export_project", export_project},
};

bool may_call(const ToolEntry& tool, const JsonValue& args, const JsonValue& session) {
    if (!flag_at(session, {"read_only"})) return true;
    // marking favourites is the only change that a reading tool makes
    return tool.reads && !args.find("set_favorite");
}

EditorToolReply run_tool(App& app, std::string_view name, JsonValue args) {
    if (const auto* row = std::ranges::find(rows, name, &EditorToolRow::name); row != std::end(rows)) {
        return row->run(app, args);
    }
    return forward_editor_tool(app, name, std::move(args));
}

}  // namespace

std::vector<std::string_view> editor_tool_names() {
    std::vector<std::string_view> names = forwarded_tool_names();
    for (const EditorToolRow& row : rows) names.push_back(row.name);
    return names;
}

EditorToolReply editor_mcp_call_tool(App& app, std::string_view name, JsonValue args,
                                     const JsonValue& session) {
    const auto& tools = timeline_tool_entries();
    const auto tool = std::ranges::find(tools, name, &ToolEntry::name);
    if (tool == tools.end()) return fail(fill("지원하지 않는 에디터 MCP 도구입니다: {}", name));
    if (!may_call(*tool, args, session)) return fail("읽기 전용 대화에서는 편집할 수 없습니다.");
    args = TRY(read_tool_arguments(name, std::move(args)));
    refresh_editor_state(app);
    return run_tool(app, name, std::move(args));
}

}  // namespace app
