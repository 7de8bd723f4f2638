// Jobs of the video library. Each video that is added gets a folder, and rows in the database.
//
//     Database database = TRY(open_main_db());
//     const auto job = TRY(load_video_job(database, id));
#pragma once

#include <filesystem>

#include "command/command.h"
#include "video_store/query.h"

namespace app {

// Returns the job's folder, which may not exist. Refuses invalid IDs, so IDs from pages must be checked here.
VideoAnswer<std::filesystem::path> video_job_dir(std::string_view id);

// Replaces the file completely, or not at all.
VideoAnswer<void> write_json_pretty_file(const std::filesystem::path& file, const stage::JsonValue& value);

// Usually only jobs whose analysis has succeeded are used. The steps of a running job need it earlier.
enum class JobState : uint8_t { Finished, Any };
// Returns the job with its `transcript`, and with its `moments` and their `items`. Returns nothing if there
// is no such job in that state.
VideoAnswer<std::optional<stage::JsonValue>> load_video_job(Database& database, const std::string& id,
                                                            JobState state = JobState::Finished);
// Replaces what was stored for the job in `id`. The state, kind and tags in its row are kept.
VideoAnswer<void> store_video_result(Database& database, const stage::JsonValue& result);

struct VideoProgress {
    std::string job;
    std::string kind;  // "analyze" or "enrich"
    std::string step;  // the step is for the program, the label for people
    std::string label;
    std::optional<double> ratio = {};  // nothing if progress can't be measured
    bool done = false;                 // the last message of this work
    std::optional<std::string> error = {};
};
// Sends "video-progress" to all pages.
void emit_video_progress(App& app, const VideoProgress& progress);
// Sends {"label": …} to all pages, for work that doesn't belong to a job.
void emit_video_label(App& app, std::string_view event, std::string_view label);

}  // namespace app
