/*
 * Keeps the program's picture of the film that is open in the timeline editor. The page's messages
 * enter through sync_editor_state, open_scene hands out the scene or falls back to storage, and
 * save_editor_copy stores it. All of them share one EditorMcpState, whose `lock` is held only to
 * copy or replace members. Scenes are passed on as pointers to constant values, so they can be
 * read and stored after the lock is released.
 */
#include "editor_mcp/state.h"

#include <atomic>
#include <iostream>
#include <set>

#include "base/json/member.h"
#include "base/message.h"
#include "base/text/unicode.h"
#include "command/page_requests.h"
#include "editor_projects/modules.h"

namespace app {

using namespace stage;

std::shared_ptr<EditorMcpState> editor_mcp_state(App& app) {
    if (auto state = app.state.find<EditorMcpState>()) return state;
    app.state.manage(std::make_shared<EditorMcpState>());
    // Looked up again, so that the caller gets the object that `app.state` really holds.
    return app.state.find<EditorMcpState>();
}

bool has_timeline_project(App& app) {
    const auto state = editor_mcp_state(app);
    std::lock_guard guard(state->lock);
    return state->has_project;
}

namespace {

// The page and the program may still have chosen something in the film that was open before.
OpenScene without_strangers(OpenScene open) {
    const auto keep = [&](std::optional<std::string>& id, std::string_view list) {
        // Needs a scene, so `composition` must not be null. Only the caller's copy of the view is
        // changed: a selected track that isn't in this film's list is cleared there, while the
        // shared state keeps it.
        if (id && !find_by_id(list_at(*open.composition, {list}), *id)) id.reset();
    };
    keep(open.view.selected_track_id, "tracks");
    keep(open.view.active_screen_id, "screens");
    return open;
}

}  // namespace

Result<void, std::string> need_cut_film(App& app) {
    const auto state = editor_mcp_state(app);
    std::lock_guard guard(state->lock);
    // Without a page, agents may work even if no film is open. The lock isn't recursive, so
    // callers must not hold it.
    if (state->frontend_connected && !state->has_project) return fail(std::string(no_cut_film));
    return {};
}

Result<OpenScene, std::string> open_scene(App& app) {
    TRY(need_cut_film(app));
    const auto state = editor_mcp_state(app);
    OpenScene open;
    {
        std::lock_guard guard(state->lock);
        // Scene and view are copied under one lock, so that they belong to the same moment.
        open = {.composition = state->composition, .view = state->view, .page_push = state->page_push};
        // The page may have named project B while our scene is still that of A. Then the copy is
        // passed over and B is read from storage.
        if (state->composition && state->composition_job_id == state->view.active_job_id)
            return without_strangers(std::move(open));
    }
    auto stored = TRY(load_foundry_composition(open.view.active_job_id));
    open.is_stored = true;
    open.is_blank = !stored;
    // A project without a stored scene is no error: it gets a blank one that carries its ID, and
    // `is_blank` tells the caller.
    if (!stored) {
        stored = blank_composition();
        (*stored->get<JsonValue::Object>())["job_id"] = open.view.active_job_id;
    }
    open.composition = std::make_shared<const JsonValue>(*std::move(stored));
    return without_strangers(std::move(open));
}

JsonValue::Array editor_modules_snapshot(App& app) {
    // If the user's modules can't be loaded, those of the page are still returned.
    JsonValue::Array modules = load_foundry_modules().value_or(JsonValue::Array());
    std::set<std::string, std::less<>> ids;
    for (const JsonValue& module : modules) ids.emplace(text_at(module, {"id"}));
    const auto state = editor_mcp_state(app);
    std::lock_guard guard(state->lock);
    for (const JsonValue& module : state->builtin_modules) {
        const std::string_view id = text_at(module, {"id"});
        // emplace both checks and records the ID, so repetitions among the page's modules are
        // dropped too: with own IDs {a} and the page's a, b, b, only one b is added.
        if (!id.empty() && ids.emplace(id).second) modules.push_back(module);
    }
    return modules;
}

void sync_editor_state(EditorMcpState& state, const JsonValue& payload) {
    // Copied before taking the lock, because a scene can be large.
    const auto* scene = json_at<JsonValue::Object>(payload, {"composition"});
    auto composition = scene ? std::make_shared<const JsonValue>(*scene) : nullptr;

    std::lock_guard guard(state.lock);
    state.frontend_connected = true;
    EditorView& view = state.view;
    const JsonValue* job = payload.find("active_job_id");
    // Null and a missing member differ: null closes the film, whereas a missing or empty ID leaves
    // the project as it was.
    if (job && *job == JsonValue()) {  // the user has left the film
        view.active_job_id = EditorView().active_job_id;
        state.has_project = false;
    } else if (const auto id = text_at(payload, {"active_job_id"}); !id.empty()) {
        view.active_job_id = id;
        state.has_project = true;
    }
    // Must follow the update of the ID above, or a new film's scene would be recorded under the
    // previous project.
    if (composition) {
        state.composition = std::move(composition);
        state.composition_job_id = view.active_job_id;
        state.composition_at = unix_time_ms();
        state.page_push = uint64_t(whole_at(payload, {"push"}));
        state.has_project = true;
    }
    for (const auto& [name, member] : {std::pair{"selected_track_id", &view.selected_track_id},
                                       {"active_screen_id", &view.active_screen_id}}) {
        const JsonValue* told = payload.find(name);
        // A missing member keeps the selection, while null clears it.
        if (!told) continue;
        const auto* id = told->get<std::string>();
        *member = id ? std::optional(*id) : std::nullopt;
    }
    // The present frame is also the default, so a message without one doesn't move it.
    view.current_frame = whole_at(payload, {"current_frame"}, view.current_frame);
    if (const auto* playing = json_at<bool>(payload, {"playing"})) view.playing = *playing;
    if (const auto* mode = json_at<std::string>(payload, {"view_mode"})) view.view_mode = *mode;
}

void save_editor_copy(App& app) {
    const auto state = editor_mcp_state(app);
    std::unique_lock guard(state->lock);
    // The scene, its project and its time are taken together, then the lock is released because
    // storing can be slow. Our pointer keeps the scene alive even if the page replaces it
    // meanwhile.
    const auto composition = state->composition;
    const std::string id = state->composition_job_id;
    const auto at = int64_t(state->composition_at);
    guard.unlock();
    if (!composition) return;
    // The time goes along so that a later version saved by the page wins.
    if (const auto saved = save_later_composition(id, *composition, at); !saved) {
        std::cerr << fill("편집 중이던 영상을 저장하지 못했어요: {}\n", saved.error());
    }
}

void record_editor_mcp_call(App& app, std::string_view tool, std::string_view summary, bool ok,
                            uint64_t duration_ms) {
    // Numbers are drawn before the lock is taken, so simultaneous calls may enter the list in a
    // different order than their IDs.
    static std::atomic<uint64_t> last_id = 0;
    // Cut, since agents may send names of many megabytes.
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
        // One entry is added per call, so removing one is enough: the 36th pushes out the oldest.
        if (state->recent_calls.size() > max_recent_calls) state->recent_calls.pop_back();
    }
    JsonWriter out;
    write_record(call_log_record, out, &entry);
    // Sent after the lock is released, so that nothing that reacts to the event has to wait for
    // it. `entry` is our own copy and needs no lock.
    app.events.emit("editor-mcp://call-log", out.take());
}

}  // namespace app
