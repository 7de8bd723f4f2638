#include "editor_mcp/commit.h"

#include <algorithm>
#include <iostream>
#include <map>

#include "base/json/member.h"
#include "base/message.h"
#include "command/page_requests.h"
#include "composition/locks.h"
#include "editor_mcp/state.h"
#include "editor_projects/projects.h"

namespace app {

using namespace stage;

namespace {

constexpr uint64_t version_interval = 120'000;  // ms between two versions
constexpr int attempts = 3;
constexpr size_t most_told = 20;  // clips

// Applies the edit's changes to the view and lists them. Everything else may have changed since it was read,
// and stays.
JsonValue::Array take_view(EditorView& now, const EditorView& before, const EditorView& after) {
    JsonValue::Array changed;
    const auto take = [&](std::string_view name, auto member) {
        if (before.*member == after.*member) return;
        now.*member = after.*member;
        changed.push_back(name);
    };
    take("selected_track_id", &EditorView::selected_track_id);
    take("active_screen_id", &EditorView::active_screen_id);
    take("current_frame", &EditorView::current_frame);
    take("playing", &EditorView::playing);
    take("view_mode", &EditorView::view_mode);
    return changed;
}

struct Committed {
    std::shared_ptr<const JsonValue> composition;
    EditorView view;
    JsonValue::Array changed;  // the changed members of the view
    uint64_t page_push = 0;
};

// Returns nothing if somebody else has changed the scene meanwhile.
std::optional<Committed> store_scene(EditorMcpState& state, const OpenScene& before, EditorScene after) {
    auto composition = after.composition == *before.composition
                           ? before.composition
                           : std::make_shared<const JsonValue>(std::move(after.composition));
    std::lock_guard guard(state.lock);
    const bool is_there = state.composition && state.composition_job_id == state.view.active_job_id;
    if (state.view.active_job_id != before.view.active_job_id ||
        (before.is_stored ? is_there : state.composition != before.composition)) {
        return std::nullopt;
    }
    state.has_project = true;
    if (state.composition != composition) {
        state.composition = composition;
        state.composition_job_id = state.view.active_job_id;
        state.composition_at = unix_time_ms();
    }
    JsonValue::Array changed = take_view(state.view, before.view, after.view);
    return Committed{composition, state.view, std::move(changed), state.page_push};
}

void tell_pages(App& app, const EditorStep& step, const Committed& now) {
    app.events.emit(
        "editor-mcp://state-pushed",
        json_text(JsonValue::Object{{"reason", step.label},
                                    {"active_job_id", now.view.active_job_id},
                                    {"composition", *now.composition},
                                    {"selected_track_id", text_or_null(now.view.selected_track_id)},
                                    {"active_screen_id", text_or_null(now.view.active_screen_id)},
                                    {"current_frame", now.view.current_frame},
                                    {"seek", step.seeks},
                                    {"playing", now.view.playing},
                                    {"view_mode", now.view.view_mode},
                                    {"changed", now.changed},
                                    {"selects", step.selects},
                                    {"push", now.page_push}}));
}

// ---- What the page makes of an edit

struct Edited {
    JsonValue::Object answer;
    std::string project;
    std::shared_ptr<const JsonValue> before, after;  // its scene
};

// Lists the clips of `scene` that have another place in `other`, with their place there. One that is missing
// there has none.
JsonValue::Array clips_elsewhere(const JsonValue& scene, const JsonValue& other) {
    constexpr std::string_view place[] = {"layer", "start_frame", "end_frame"};
    const JsonValue nowhere;
    std::map<std::string_view, const JsonValue*> there;
    for (const JsonValue& clip : list_at(other, {"tracks"})) there.emplace(text_at(clip, {"id"}), &clip);
    JsonValue::Array found;
    for (const JsonValue& clip : list_at(scene, {"tracks"})) {
        const auto at = there.find(text_at(clip, {"id"}));
        const JsonValue& is = at == there.end() ? nowhere : *at->second;
        const auto is_same = [&](std::string_view name) {
            return json_at(is, {name}).number() == json_at(clip, {name}).number();
        };
        if (std::ranges::all_of(place, is_same)) continue;
        JsonValue::Object row = {{"id", text_at(clip, {"id"})}};
        for (std::string_view name : place) row[name] = json_at(is, {name});
        found.push_back(std::move(row));
    }
    return found;
}

// The page moves clips that lie on top of others to a free layer, ends films with their source, and fills in
// what is missing. Agents are told what has become of their clips, since they can't see it.
void tell_what_became(App& app, Edited& edited) {
    constexpr std::string_view clips[] = {"node", "track", "duplicated_node"};
    const auto* name = std::ranges::find_if(clips, [&](auto each) { return edited.answer.contains(each); });
    JsonValue* told = name == std::end(clips) ? nullptr : edited.answer.get(*name);
    if (!told && clips_elsewhere(*edited.after, *edited.before).empty()) return;
    if (!refresh_editor_state(app)) return;
    const auto state = editor_mcp_state(app);
    std::unique_lock guard(state->lock);
    const auto now = state->composition_job_id == edited.project ? state->composition : nullptr;
    guard.unlock();
    if (!now) return;  // the user has left the project
    const JsonValue* clip = told ? find_by_id(list_at(*now, {"tracks"}), text_at(*told, {"id"})) : nullptr;
    if (clip) *told = *clip;
    JsonValue::Array moved = clips_elsewhere(*edited.after, *now);
    if (moved.empty()) return;
    moved.resize(std::min(moved.size(), most_told));
    edited.answer["adjusted"] = JsonValue::Object{
        {"clips", std::move(moved)},
        {"message",
         "편집기가 이 클립들의 자리를 맞췄어요. 겹치면 다른 layer 로 가고, 짝인 소리는 함께 움직이고, "
         "원본보다 길어지지 않아요"}};
}

EditorToolAnswer<Edited> commit_once_free(App& app, const EditorStep& step, const SceneEdit& edit) {
    const auto state = editor_mcp_state(app);
    std::lock_guard turn(state->commit_lock);
    for (int attempt = 0; attempt < attempts; ++attempt) {
        const OpenScene before = TRY(open_scene(app));
        EditorScene after = {*before.composition, before.view};
        JsonValue::Object answer = TRY(edit(after));
        if (const auto checked = check_composition(after.composition); !checked) {
            return fail(fill("{}. 아무것도 바꾸지 않았어요", checked.error()));
        }
        if (!step.replaces) TRY(check_locks(*before.composition, after.composition));
        const auto now = store_scene(*state, before, std::move(after));
        if (!now) continue;
        if (step.keeps_history) {
            const std::string& job = now->view.active_job_id;
            if (!before.is_blank) snapshot_before_ai_edit(app, job, before.composition.get());
            if (const auto saved = store_foundry_composition(job, *now->composition); !saved) {
                std::cerr << fill("{}\n", saved.error());
                answer["save_error"] = saved.error();
            }
        }
        tell_pages(app, step, *now);
        return Edited{std::move(answer), now->view.active_job_id, before.composition, now->composition};
    }
    return fail("조회 중 장면이 바뀌었어요. 다시 조회한 후 편집해 주세요");
}

bool ask_page(App& app, std::string_view action) {
    const auto state = editor_mcp_state(app);
    std::unique_lock guard(state->lock);
    const bool has_page = state->frontend_connected;
    guard.unlock();
    return has_page && editor_mcp_rpc(app, action, JsonValue::Object(), std::chrono::seconds(3));
}

}  // namespace

bool refresh_editor_state(App& app) {
    return ask_page(app, "sync");
}
void enter_typed_in_film(App& app) {
    ask_page(app, "enter_typed");
}
void leave_film(App& app) {
    ask_page(app, "leave_film");
}

EditorToolAnswer<JsonValue::Object> commit_editor_composition(App& app, const EditorStep& step,
                                                              const SceneEdit& edit) {
    Edited edited = TRY(commit_once_free(app, step, edit));
    tell_what_became(app, edited);
    return std::move(edited.answer);
}

void snapshot_before_ai_edit(App& app, const std::string& job_id, const JsonValue* composition) {
    const uint64_t now = unix_time_ms();
    const auto state = editor_mcp_state(app);
    {
        std::lock_guard guard(state->lock);
        const auto last = std::exchange(state->last_ai_snapshot, std::pair(job_id, now));
        if (last && last->first == job_id && now < last->second + version_interval) return;
    }
    const auto kept =
        composition ? snapshot_editor_version(job_id, *composition) : snapshot_foundry_composition(job_id);
    if (!kept) std::cerr << fill("AI 작업 전 버전을 남기지 못했어요: {}\n", kept.error());
}

void clear_ai_snapshot_record(App& app) {
    const auto state = editor_mcp_state(app);
    std::lock_guard guard(state->lock);
    state->last_ai_snapshot.reset();
}

EditorToolResult editor_tool_text_result(const JsonValue& value, std::string summary) {
    return {.content = {json_text(value, {.pretty = true})}, .summary = std::move(summary)};
}

}  // namespace app
