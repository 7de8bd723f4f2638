#include "editor_mcp/commands.h"

#include <filesystem>

#include "base/message.h"
#include "editor_mcp/server.h"
#include "editor_mcp/state.h"
#include "stage_mcp/catalogue.h"

namespace fs = std::filesystem;

namespace app {

using namespace stage;

struct McpStatus {
    bool running = false;
    uint16_t port = 0;
    std::string http_url;
    std::string stdio_script;  // empty when it isn't installed
    uint64_t tool_count = 0;
    std::vector<CallLogEntry> recent_calls;  // the newest first
};
constexpr JsonForm<uint16_t> port_form = unsigned_form<uint16_t>("u16");
constexpr JsonMember mcp_status_members[] = {
    json_member<&McpStatus::running>("running", Required),
    json_member<&McpStatus::port>("port", Required, port_form),
    json_member<&McpStatus::http_url>("http_url", Required),
    json_member<&McpStatus::stdio_script>("stdio_script", Required),
    json_member<&McpStatus::tool_count>("tool_count", Required),
    json_member<&McpStatus::recent_calls>("recent_calls", Required)};
constexpr JsonRecord mcp_status_record = {"McpStatus", mcp_status_members};

}  // namespace app
template <>
constexpr stage::JsonForm<app::McpStatus> stage::json_form<app::McpStatus> =
    record_form<app::McpStatus>(app::mcp_status_record);
namespace app {
namespace {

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
                     .tool_count = stage_tool_catalog().size(),
                     .recent_calls = {state->recent_calls.begin(), state->recent_calls.end()}};
}

Answer<void> editor_mcp_clear_logs(Caller& caller) {
    const auto state = editor_mcp_state(caller.app);
    std::lock_guard guard(state->lock);
    state->recent_calls.clear();
    return {};
}

constexpr CommandRow rows[] = {
    row<editor_mcp_status>("editor_mcp_status"),
    row<editor_mcp_clear_logs>("editor_mcp_clear_logs"),
};

}  // namespace

const std::span<const CommandRow> editor_mcp_commands = rows;

}  // namespace app
