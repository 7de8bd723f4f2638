// The state of the tool server: its port, the latest calls by agents, and what the timeline editor's page
// shows.
#pragma once

#include <deque>

#include "command/command.h"
#include "composition/editor_scene.h"
#include "system/loopback.h"

namespace app {

struct CallLogEntry {
    uint64_t id = 0;
    std::string tool, summary;  // for failed calls, `summary` is the reason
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

// The film that was open when an agent got its last answer.
struct SeenFilm {
    std::string id, title;
};

struct EditorMcpState {
    std::mutex lock;
    std::deque<CallLogEntry> recent_calls;  // newest first
    uint16_t port = 0;                      // 0 until the server listens
    std::mutex start_lock;                  // lock this one before `lock`
    std::unique_ptr<LoopbackServer> server;

    EditorView view;
    // The program's copy of the open scene; null until the page or an agent has provided one. It is never
    // modified, only replaced, so readers can tell whether it is still the same.
    std::shared_ptr<const stage::JsonValue> composition;
    std::string composition_job_id;  // the scene's project: pages may name another before they have its scene
    uint64_t composition_at = 0;     // when it was set, in milliseconds
    uint64_t page_push = 0;          // the page's own number for the scene on which ours is based

    stage::JsonValue::Array builtin_modules;  // those of the page
    // Whether the page shows a cut film, or an agent has begun one while there is no page.
    bool has_project = false;
    bool frontend_connected = false;  // the page has sent something

    // The project and the time of the last version that was stored before an agent's edit.
    std::optional<std::pair<std::string, uint64_t>> last_ai_snapshot;

    std::map<std::string, SeenFilm> seen_films;  // by the agent's connection

    // lock this one before `lock`; agents' edits are stored and announced one after another
    std::mutex commit_lock;
};
// Created by the first call.
std::shared_ptr<EditorMcpState> editor_mcp_state(App& app);

// Whether a cut film is open.
bool has_timeline_project(App& app);
inline constexpr std::string_view no_cut_film =
    "컷 편집으로 작업하려면 manage_project 의 action='open' 이나 'create' 로 영상을 먼저 여세요.";

// Fails if there is a page and it shows no cut film, because nobody would see what agents do.
stage::Result<void, std::string> need_cut_film(App& app);

// The open scene. It is read from storage if the page has sent nothing yet, or only another project's. If
// nothing was ever stored, it is blank; if none is open or it can't be read, this fails.
struct OpenScene {
    std::shared_ptr<const stage::JsonValue> composition;
    EditorView view;
    bool is_stored = false;  // read from storage, not the program's copy
    bool is_blank = false;   // nothing was stored
    uint64_t page_push = 0;
};
stage::Result<OpenScene, std::string> open_scene(App& app);

// Returns the user's own modules, followed by the page's that have other IDs.
stage::JsonValue::Array editor_modules_snapshot(App& app);

// Applies what the page sent. Missing and invalid members change nothing.
void sync_editor_state(EditorMcpState& state, const stage::JsonValue& payload);

// Stores the program's copy of the open scene unless the page has saved a later one.
void save_editor_copy(App& app);

// Records a finished call and informs the pages.
void record_editor_mcp_call(App& app, std::string_view tool, std::string_view summary, bool ok,
                            uint64_t duration_ms);

}  // namespace app
