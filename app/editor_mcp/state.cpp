#include "editor_mcp/state.h"

#include <atomic>

#include "base/unicode.h"
#include "command/page_requests.h"

namespace app {

using namespace stage;

std::shared_ptr<EditorMcpState> editor_mcp_state(App& app) {
    if (auto state = app.state.find<EditorMcpState>()) return state;
    app.state.manage(std::make_shared<EditorMcpState>());
    return app.state.find<EditorMcpState>();
}

bool has_timeline_project(App& app) {
    const auto state = editor_mcp_state(app);
    std::lock_guard guard(state->lock);
    return state->composition != JsonValue();
}

void record_editor_mcp_call(App& app, std::string_view tool, std::string_view summary, bool ok,
                            uint64_t duration_ms) {
    static std::atomic<uint64_t> last_id = 0;
    // An agent may send names of many megabytes.
    const CallLogEntry entry = {++last_id,
                                std::string(truncate_chars(tool, 80)),
                                std::string(truncate_chars(summary, 10000)),
                                ok,
                                duration_ms,
                                unix_time_ms()};
    const auto state = editor_mcp_state(app);
    {
        std::lock_guard guard(state->lock);
        state->recent_calls.push_front(entry);
        if (state->recent_calls.size() > max_recent_calls) state->recent_calls.pop_back();
    }
    JsonWriter out;
    write_record(call_log_record, out, &entry);
    app.events.emit("editor-mcp://call-log", out.take());
}

}  // namespace app
