/*
 * Gathers what is known about one video into a single reply, for agents that want to rebuild its
 * look. The job comes from the job_id argument or, without one, from the editor's active project.
 * Its own fields and the enrichment data learned from it are then read from the main database and
 * put side by side.
 */
#include "base/json/member.h"
#include "base/message.h"
#include "base/text/unicode.h"
#include "editor_mcp/commit.h"
#include "editor_mcp/state.h"
#include "editor_mcp/tools/tools.h"
#include "video_store/enrich_data.h"
#include "video_store/jobs.h"

namespace app {

using namespace stage;

EditorToolReply get_video_blueprint(App& app, const JsonValue& args) {
    std::string id(trim_white_space(text_at(args, {"job_id"})));
    if (id.empty()) {
        // The block frees the lock before the database is opened; only the ID is copied under it.
        const auto state = editor_mcp_state(app);
        std::lock_guard guard(state->lock);
        id = state->view.active_job_id;
    }
    if (id.empty() || id == "__blank__") {
        return fail("현재 독립 와이어프레임 프로젝트 상태입니다. 조회할 영상의 job_id 를 지정해 주세요.");
    }
    Database database = TRY(open_main_db());
    const JsonValue job = TRY(load_video_job(database, id)).value_or(JsonValue());
    // Enrichment is optional: without it the learned fields stay empty and frame_scan_count is 0.
    const JsonValue learned = json_at(load_video_enrich(database, id).value_or(JsonValue()), {"data"});
    return editor_tool_text_result(
        JsonValue::Object{{"job_id", id},
                          {"title", json_at(job, {"title"})},
                          {"duration_sec", json_at(job, {"duration"})},
                          {"domain", json_at(job, {"domain"})},
                          {"transcript", json_at(job, {"transcript"})},
                          {"dataset_summary", json_at(learned, {"dataset", "summary"})},
                          {"motion_scenes", json_at(learned, {"motion"})},
                          {"video_analysis_blueprint", json_at(learned, {"video_analysis"})},
                          {"frame_scan_count", list_at(learned, {own_keys.frame_scan, "frames"}).size()}},
        fill("영상 역설계 블루프린트 조회 ({})", id));
}

}  // namespace app
