// What the program knows of its tool server: its port, the last calls that agents made, and what the timeline
// editor's page shows.
#pragma once

#include <deque>

#include "command/command.h"
#include "composition/editor_scene.h"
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

    EditorView view;
    // The program's copy of the open scene; null until the page or an agent has brought one. It never
    // changes: another takes its place, so whoever reads it sees whether it is still the same.
    std::shared_ptr<const stage::JsonValue> composition;
    std::string composition_job_id;  // whose it is: pages tell of another project before they have its scene
    uint64_t composition_at = 0;     // since when, in milliseconds
    uint64_t page_push = 0;          // the page's own number of the scene that ours comes from

    stage::JsonValue::Array builtin_modules;  // those of the page
    bool has_project = false;                 // the page or an agent has opened one
    bool frontend_connected = false;          // the page has told something

    // For which project, and when, an agent's edit last asked for a version of what was there before.
    std::optional<std::pair<std::string, uint64_t>> last_ai_snapshot;

    std::mutex commit_lock;  // before `lock`: agents' edits are stored and told one after another
};
// Made when it is first asked for.
std::shared_ptr<EditorMcpState> editor_mcp_state(App& app);

// From then on agents get the timeline editor's tools beside the stage's.
bool has_timeline_project(App& app);

// The open scene, which may be the stored one: the page has told nothing yet, or only of another project. It
// is a blank one where none was ever stored, and a failure where that can't be read.
struct OpenScene {
    std::shared_ptr<const stage::JsonValue> composition;
    EditorView view;
    bool is_stored = false;  // not the program's copy
    bool is_blank = false;   // there was none
    uint64_t page_push = 0;
};
stage::Result<OpenScene, std::string> open_scene(App& app);

// The user's own modules, then the page's that have another id.
stage::JsonValue::Array editor_modules_snapshot(App& app);

// What the page tells. Members that are absent or of another type leave what was.
void sync_editor_state(EditorMcpState& state, const stage::JsonValue& payload);

// Stores the program's copy of the open scene, unless the page has saved a later one.
void save_editor_copy(App& app);

// Notes a finished call and tells the pages.
void record_editor_mcp_call(App& app, std::string_view tool, std::string_view summary, bool ok,
                            uint64_t duration_ms);

}  // namespace app
