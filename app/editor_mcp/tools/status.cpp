/*
 * Gathers a snapshot of the editor for an agent: scene, view, modules, chosen AI account, sound
 * and connection. It only reads. The parts come from separate calls one after another, so they
 * needn't describe exactly the same moment. Without an open scene there is no status, while
 * missing account or audio data leaves gaps in the answer.
 */
#include <algorithm>

#include "base/json/member.h"
#include "base/message.h"
#include "editor_audio/commands.h"
#include "editor_mcp/commit.h"
#include "editor_mcp/state.h"
#include "editor_mcp/tools/accounts.h"
#include "editor_mcp/tools/tools.h"

namespace app {

using namespace stage;
using Object = JsonValue::Object;

namespace {

// Lists only problems that an agent can solve.
JsonValue audio_report(App& app) {
    JsonValue all = parse_json(audio_stats_text(app)).value_or(JsonValue());
    // An idle engine's report is returned whole; otherwise only the members below are copied.
    if (text_at(all, {"mode"}) == "idle") return all;
    Object report;
    for (std::string_view name :
         {"mode", "reason", "device", "sample_rate", "stream_open", "buffer_frames", "latency_ms", "lead_ms",
          "callbacks", "late_callbacks", "underruns", "starved_blocks", "clips", "pending_clips",
          "failed_sounds", "playing", "peak_db"}) {
        report[name] = json_at(all, {name});
    }
    return report;
}

// Custom modules are those with an explicit false, and the rest count as built in, so both always
// add up to the total: 40 modules with 3 custom ones give 37.
Object count_modules(const JsonValue::Array& modules) {
    const auto own = size_t(std::ranges::count_if(modules, [](const JsonValue& module) {
        return json_at(module, {"is_builtin"}) == JsonValue(false);
    }));
    return {{"total", modules.size()}, {"builtin", modules.size() - own}, {"custom", own}};
}

}  // namespace

EditorToolReply get_editor_status(App& app, const JsonValue&) {
    const OpenScene open = TRY(open_scene(app));
    const JsonValue& scene = *open.composition;
    const EditorView& view = open.view;
    const size_t clips = list_at(scene, {"tracks"}).size();
    Object status = {
        {"server", "mivex-editor"},
        {"active_job_id", view.active_job_id},
        {"title", json_at(scene, {"title"})},
        {"aspect_ratio", json_at(scene, {"aspect_ratio"})},
        {"resolution", fill("{}x{}", whole_at(scene, {"width"}, 1080), whole_at(scene, {"height"}, 1920))},
        {"fps", whole_at(scene, {"fps"}, 60)},
        {"total_frames", whole_at(scene, {"total_frames"}, 540)},
        {"current_frame", view.current_frame},
        {"playing", view.playing},
        {"view_mode", view.view_mode},
        {"selected_track_id", text_or_null(view.selected_track_id)},
        {"active_screen_id", text_or_null(view.active_screen_id)},
        {"screen_count", list_at(scene, {"screens"}).size()},
        {"track_count", clips},
        {"modules", count_modules(editor_modules_snapshot(app))},
        {"active_ai_selection", json_at(account_pool_report(), {"selection"})},
        {"audio_engine", audio_report(app)}};
    {
        // The block limits the lock to these two reads. It is taken only after the calls above
        // have returned, so none of them runs while this function holds it.
        const auto state = editor_mcp_state(app);
        std::lock_guard guard(state->lock);
        status["port"] = state->port;
        status["frontend_live_connected"] = state->frontend_connected;
    }
    return editor_tool_text_result(status, fill("상태 조회 ({}개 노드, {}f)", clips, view.current_frame));
}

}  // namespace app
