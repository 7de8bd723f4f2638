// What the program knows of its tool server: its port, the last calls that agents made, and what the timeline
// editor's page shows.
#pragma once

#include <deque>

#include "command/command.h"
#include "system/loopback.h"

namespace app {

struct CallLogEntry {
    uint64_t id = 0;
    std::string tool, summary;  // of a failed call: why
    bool ok = false;
    uint64_t duration_ms = 0;
    uint64_t at = 0;  // milliseconds since 1970
    bool operator==(const CallLogEntry&) const = default;
};
inline constexpr stage::JsonMember call_log_members[] = {
    stage::json_member<&CallLogEntry::id>("id", stage::Required),
    stage::json_member<&CallLogEntry::tool>("tool", stage::Required),
    stage::json_member<&CallLogEntry::summary>("summary", stage::Required),
    stage::json_member<&CallLogEntry::ok>("ok", stage::Required),
    stage::json_member<&CallLogEntry::duration_ms>("duration_ms", stage::Required),
    stage::json_member<&CallLogEntry::at>("at", stage::Required)};
inline constexpr stage::JsonRecord call_log_record = {"CallLogEntry", call_log_members};
constexpr const stage::JsonRecord& json_record(CallLogEntry*) {
    return call_log_record;
}

constexpr size_t max_recent_calls = 35;

struct EditorMcpState {
    std::mutex lock;
    std::deque<CallLogEntry> recent_calls;  // the newest first
    uint16_t port = 0;                      // 0 until the server listens
    std::mutex start_lock;                  // then `lock`
    std::unique_ptr<LoopbackServer> server;

    stage::JsonValue composition;  // null until the page has opened a timeline project
    std::string active_job_id = "__blank__", view_mode = "render";
    int64_t current_frame = 0;
    bool frontend_connected = false;  // the page has told something
};
// Made when it is first asked for.
std::shared_ptr<EditorMcpState> editor_mcp_state(App& app);

// From then on agents get the timeline editor's tools beside the stage's.
bool has_timeline_project(App& app);

// Notes a finished call and tells the pages.
void record_editor_mcp_call(App& app, std::string_view tool, std::string_view summary, bool ok,
                            uint64_t duration_ms);

}  // namespace app
