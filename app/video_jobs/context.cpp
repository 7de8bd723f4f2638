#include "video_jobs/context.h"

#include "video_store/job_rows.h"
#include "video_store/jobs.h"

namespace app {

using namespace stage;

VideoQueue& video_queue(App& app) {
    if (const auto queue = app.state.find<VideoQueue>()) return *queue;
    app.state.manage(std::make_shared<VideoQueue>());
    return *app.state.find<VideoQueue>();
}

void write_job_status(const VideoJobContext& job, const std::string& step, const std::string& label,
                      bool done, const std::optional<std::string>& error) {
    if (job.folder.empty()) return;  // an invalid ID
    JsonValue::Object status{{"step", step}, {"label", label}, {"done", done}};
    if (done) status["error"] = error ? JsonValue(*error) : JsonValue();
    (void)write_json_pretty_file(job.folder / "status.json", std::move(status));
}

void report_analysis_step(const VideoJobContext& job, const std::string& step, const std::string& label,
                          std::optional<double> ratio) {
    if (job.is_over()) return;
    write_job_status(job, step, label, false);
    if (auto database = open_main_db()) (void)set_video_job_step(*database, job.id, step, label);
    emit_video_progress(job.app,
                        {.job = job.id, .kind = "analyze", .step = step, .label = label, .ratio = ratio});
}

}  // namespace app
