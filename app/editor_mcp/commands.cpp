#include "editor_mcp/commands.h"

#include <filesystem>

#include "base/json/member.h"
#include "base/message.h"
#include "editor_mcp/catalogue.h"
#include "editor_mcp/server.h"
#include "editor_mcp/state.h"
#include "editor_mcp/tools/module_trial.h"
#include "foundry/scenes/from_video.h"
#include "foundry/scenes/scene_patch.h"
#include "foundry/tasks.h"
#include "stage_mcp/catalogue.h"

namespace fs = std::filesystem;

namespace app {

using namespace stage;

namespace {

constexpr JsonForm<uint16_t> port_form = unsigned_form<uint16_t>("u16");

struct McpStatus {
    bool running = false;
    uint16_t port = 0;
    std::string http_url;
    std::string stdio_script;  // empty if it isn't installed
    std::string foreign_address;
    bool frontend_connected = false;
    std::string active_job_id;
    int64_t current_frame = 0;
    std::string view_mode;
    uint64_t tool_count = 0;                 // at that address
    std::vector<CallLogEntry> recent_calls;  // newest first
};
constexpr auto json_record(McpStatus*) {
    return json_members("McpStatus", json_member<&McpStatus::running>("running", Required),
                        json_member<&McpStatus::port>("port", Required, port_form),
                        json_member<&McpStatus::http_url>("http_url", Required),
                        json_member<&McpStatus::stdio_script>("stdio_script", Required),
                        json_member<&McpStatus::foreign_address>("foreign_address", Required),
                        json_member<&McpStatus::frontend_connected>("frontend_connected", Required),
                        json_member<&McpStatus::active_job_id>("active_job_id", Required),
                        json_member<&McpStatus::current_frame>("current_frame", Required),
                        json_member<&McpStatus::view_mode>("view_mode", Required),
                        json_member<&McpStatus::tool_count>("tool_count", Required),
                        json_member<&McpStatus::recent_calls>("recent_calls", Required));
}

// For agents that can't use an address.
std::string find_stdio_script() {
    std::error_code error;
    const fs::path program = fs::read_symlink("/proc/self/exe", error).parent_path();
    for (const char* folder : {"resources", "../resources", "../share/stage"}) {
        const fs::path file = (program / folder / "mcp/mivex-editor-mcp.mjs").lexically_normal();
        if (fs::is_regular_file(file, error)) return file;
    }
    return {};
}

Answer<McpStatus> editor_mcp_status(Caller& caller) {
    editor_mcp_server_start(caller.app);
    const auto state = editor_mcp_state(caller.app);
    std::lock_guard guard(state->lock);
    return McpStatus{.running = state->port != 0,
                     .port = state->port,
                     .http_url = fill("http://127.0.0.1:{}/mcp", state->port),
                     .stdio_script = find_stdio_script(),
                     .foreign_address = find_foreign_address(),
                     .frontend_connected = state->frontend_connected,
                     .active_job_id = state->view.active_job_id,
                     .current_frame = state->view.current_frame,
                     .view_mode = state->view.view_mode,
                     .tool_count = editor_mcp_tool_catalog().size(),
                     .recent_calls = {state->recent_calls.begin(), state->recent_calls.end()}};
}

Answer<void> editor_mcp_sync_state(Caller& caller, const JsonValue& payload) {
    sync_editor_state(*editor_mcp_state(caller.app), payload);
    return {};
}

Answer<void> editor_mcp_register_builtins(Caller& caller, JsonValue::Array modules) {
    const auto state = editor_mcp_state(caller.app);
    std::lock_guard guard(state->lock);
    state->frontend_connected = true;
    if (!modules.empty()) state->builtin_modules = std::move(modules);
    return {};
}

Answer<void> editor_mcp_clear_logs(Caller& caller) {
    const auto state = editor_mcp_state(caller.app);
    std::lock_guard guard(state->lock);
    state->recent_calls.clear();
    return {};
}

// ---- Modules and scenes by models. The page tries out modules

ModuleTrial page_trial(Caller& caller) {
    return [&app = caller.app](const JsonValue& module) { return prerun_module_check(app, module); };
}

Answer<JsonValue> foundry_synthesize_module(Caller& caller, const std::string& text, const std::string& kind,
                                            const std::optional<std::string>& job) {
    const ModuleWish wish = {
        .text = text, .kind = kind, .job = job, .builtin = editor_modules_snapshot(caller.app)};
    return TRY(synthesize_foundry_module(caller.app, wish, page_trial(caller)));
}

Answer<JsonValue> foundry_generate_from_video(Caller& caller, const std::string& job,
                                              const JsonValue::Array& modules) {
    return TRY(generate_foundry_composition(caller.app, job, modules, page_trial(caller)));
}

Answer<JsonValue> foundry_ai_patch_node(Caller& caller, const std::optional<std::string>& job,
                                        const JsonValue& node, const JsonValue& module,
                                        const JsonValue::Array& modules, const JsonValue& canvas,
                                        const std::string& text) {
    const NodeWish wish = {.node = node,
                           .module = module,
                           .canvas = canvas,
                           .text = text,
                           .job = foundry_job(job),
                           .builtin = modules};
    return TRY(patch_foundry_node(caller.app, wish, page_trial(caller)));
}

Answer<JsonValue> foundry_ai_patch_scene(Caller& caller, const std::optional<std::string>& job,
                                         const JsonValue& scene, const JsonValue::Array& modules,
                                         const std::string& text) {
    const SceneWish wish = {.scene = scene, .text = text, .job = foundry_job(job), .builtin = modules};
    return TRY(patch_foundry_scene(caller.app, wish, page_trial(caller)));
}

constexpr CommandRow rows[] = {
    row<editor_mcp_status>("editor_mcp_status"),
    row<editor_mcp_sync_state, "payload">("editor_mcp_sync_state"),
    row<editor_mcp_register_builtins, "modules">("editor_mcp_register_builtins"),
    row<editor_mcp_clear_logs>("editor_mcp_clear_logs"),
    row<foundry_synthesize_module, "promptText", "kind", "jobId">("foundry_synthesize_module"),
    row<foundry_generate_from_video, "jobId", "builtinCatalog">("foundry_generate_from_video"),
    row<foundry_ai_patch_node, "jobId", "node", "moduleMeta", "builtinCatalog", "canvasMeta", "instruction">(
        "foundry_ai_patch_node"),
    row<foundry_ai_patch_scene, "jobId", "scene", "builtinCatalog", "instruction">("foundry_ai_patch_scene"),
};

}  // namespace

const std::span<const CommandRow> editor_mcp_commands = rows;

}  // namespace app
