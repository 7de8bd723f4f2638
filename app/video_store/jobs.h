// The jobs of the video library: each video that was added has a folder, and rows in the database.
//
//     Database database = TRY(open_main_db());
//     const auto job = TRY(load_video_job(database, id));
#pragma once

#include <filesystem>

#include "command/command.h"
#include "video_store/query.h"

namespace app {

// The job's folder, which may not exist. Refuses what isn't the id of a job, so pages' ids go through here.
VideoAnswer<std::filesystem::path> video_job_dir(std::string_view id);

// In place of what was there, whole or not at all.
VideoAnswer<void> write_json_pretty_file(const std::filesystem::path& file, const stage::JsonValue& value);

// A job counts once its analysis has ended well. Steps of the job's own run read it before that.
enum class JobState : uint8_t { Finished, Any };
// The job with its `transcript` and `moments`, each of those with its `items`. None when there isn't one in
// that state.
VideoAnswer<std::optional<stage::JsonValue>> load_video_job(Database& database, const std::string& id,
                                                            JobState state = JobState::Finished);
// Takes the place of what was stored of the job in `id`. The state, domain and tags of its row stay.
VideoAnswer<void> store_video_result(Database& database, const stage::JsonValue& result);

struct VideoProgress {
    std::string job;
    std::string kind;  // "analyze" or "enrich"
    std::string step;  // for the program, label for people
    std::string label;
    std::optional<double> ratio = {};  // none when the step can't be measured
    bool done = false;                 // the last one of its work
    std::optional<std::string> error = {};
};
// "video-progress", to all pages.
void emit_video_progress(App& app, const VideoProgress& progress);
// {"label": …}, to all pages: for work that belongs to no job.
void emit_video_label(App& app, std::string_view event, std::string_view label);

}  // namespace app
