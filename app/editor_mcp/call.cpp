/*
 * Takes a tool call from an agent through its checks in a fixed order and then runs it, here or by
 * forwarding. The name must be in the catalogue, the session must permit the call and the
 * arguments must be readable before the editor's state is refreshed. The film that is open then is
 * compared with the one recorded for the client in the shared state, which decides whether an edit
 * is refused or an answer gets a note.
 */
#include "editor_mcp/call.h"

#include <algorithm>

#include "base/json/member.h"
#include "base/message.h"
#include "editor_mcp/arguments.h"
#include "editor_mcp/catalogue.h"
#include "editor_mcp/commit.h"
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

// Sees the arguments as they were sent, since it runs before read_tool_arguments.
bool may_call(const ToolEntry& tool, const JsonValue& args, const JsonValue& session) {
    if (!flag_at(session, {"read_only"})) return true;
    // marking favourites is the only change that a reading tool makes
    return tool.reads && !args.find("set_favorite");
}

// After these tools the open film is recorded again. Without that, an agent that opened another
// film itself would have its next edit refused.
constexpr std::string_view film_openers[] = {"manage_project", "list_projects_and_models", "use_template",
                                             "ai_invoke_editor_agent"};
// Whether the call is about other films than the open one.
bool chooses_film(std::string_view name, const JsonValue& args) {
    const std::string_view action = text_at(args, {"action"});
    return name == "list_projects_and_models" ||
           (name == "manage_project" && (action == "list" || action == "open" || action == "create"));
}

// Remembers which film the agent sees now. Returns what to tell it if that isn't the one it saw last.
std::optional<std::string> note_open_film(App& app, const std::string& client) {
    if (client.empty()) return {};
    const auto open = open_scene(app);
    // Nothing is recorded here, so the film seen before stays the one to compare with.
    if (!open || open->is_blank) return {};
    const SeenFilm now = {open->view.active_job_id, std::string(text_at(*open->composition, {"title"}))};
    const auto state = editor_mcp_state(app);
    std::lock_guard guard(state->lock);
    const auto [seen, is_first] = state->seen_films.try_emplace(client, now);
    // Recorded whether or not it differs, so a change is reported once. Only ids are compared
    // below: a film that was merely renamed is still the same.
    const SeenFilm last = std::exchange(seen->second, now);
    if (is_first || last.id == now.id) return {};
    return fill("그 사이에 다른 영상이 열렸어요. 지금 열린 영상은 '{}'({}), 전에 본 영상은 '{}'({})입니다.",
                now.title, now.id, last.title, last.id);
}
constexpr std::string_view how_to_go_on =
    "지금 영상을 고치려면 다시 부르고, 전 영상으로 돌아가려면 manage_project 의 action='open' 을 쓰세요.";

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
                                     const JsonValue& session, const std::string& client) {
    const auto& tools = timeline_tool_entries();
    const auto tool = std::ranges::find(tools, name, &ToolEntry::name);
    // Comes before the permission check, so an unknown name gets this answer in a read-only
    // session too.
    if (tool == tools.end()) return fail(fill("지원하지 않는 에디터 MCP 도구입니다: {}", name));
    if (!may_call(*tool, args, session)) return fail("읽기 전용 대화에서는 편집할 수 없습니다.");
    args = TRY(read_tool_arguments(name, std::move(args)));
    refresh_editor_state(app);
    const auto other_film = note_open_film(app, client);
    // Must be read before `args` is moved into run_tool.
    const bool chooses = chooses_film(name, args);
    // note_open_film has already recorded the new film, so the same edit passes when it is sent
    // again.
    if (other_film && !tool->reads && !chooses) return fail(fill("{}\n{}", *other_film, how_to_go_on));
    auto reply = run_tool(app, name, std::move(args));
    if (std::ranges::count(film_openers, name)) note_open_film(app, client);
    if (reply && other_film && !chooses) reply->content.push_back(*other_film);
    return reply;
}

}  // namespace app
