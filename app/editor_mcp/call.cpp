#include "editor_mcp/call.h"

#include <algorithm>

#include "base/json/member.h"
#include "base/message.h"
#include "base/text/text.h"
#include "command/page_requests.h"
#include "editor_mcp/catalogue.h"
#include "editor_mcp/state.h"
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

// The page sends its current state before it answers. If it doesn't answer, the tool still runs.
void refresh_state(App& app) {
    const auto state = editor_mcp_state(app);
    std::unique_lock guard(state->lock);
    const bool has_page = state->frontend_connected;
    guard.unlock();
    if (has_page) (void)editor_mcp_rpc(app, "sync", JsonValue::Object(), std::chrono::seconds(3));
}

// An argument whose value isn't one of its choices.
struct Misnamed {
    std::string argument;
    std::vector<std::string> choices;
};
Misnamed find_misnamed(std::string_view tool, const JsonValue& args) {
    const auto* known = timeline_tool_arguments(tool).get<JsonValue::Object>();
    for (const auto& [name, schema] : known ? *known : JsonValue::Object()) {
        const auto* given = json_at<std::string>(args, {name});
        auto choices = texts_at(schema, {"enum"});
        if (given && !choices.empty() && !std::ranges::count(choices, *given))
            return {name, std::move(choices)};
    }
    return {};
}
// Adds the allowed values to a refusal, as agents couldn't guess them.
std::string told_choices(std::string error, const Misnamed& wrong) {
    const auto is_told = [&](const std::string& choice) { return error.contains(choice); };
    if (std::ranges::all_of(wrong.choices, is_told)) return error;
    return fill("{}\n{} 에 쓸 수 있는 것: {}", error, wrong.argument, join(wrong.choices, " · "));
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
    if (!args.get<JsonValue::Object>()) args = JsonValue::Object();
    refresh_state(app);
    const Misnamed wrong = find_misnamed(name, args);
    auto reply = run_tool(app, name, std::move(args));
    if (!reply) return fail(told_choices(std::move(reply).error(), wrong));
    return reply;
}

}  // namespace app
