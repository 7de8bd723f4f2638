// What a run of a job knows, and how it tells of its steps.
#pragma once

#include <filesystem>

#include "command/command.h"
#include "video_jobs/queue.h"
#include "video_steps/frames.h"
#include "video_store/query.h"

namespace app {

VideoQueue& video_queue(App& app);

struct VideoJobContext {
    App& app;
    std::string id;
    std::filesystem::path folder;

    // Once the program quits nothing is written any more: its children die, and their failures would look
    // like the job's own. The next start then begins it anew.
    bool is_over() const { return video_queue(app).is_closed(); }
};

// In the job's folder, its row and to the pages.
void report_analysis_step(const VideoJobContext& job, const std::string& step, const std::string& label,
                          std::optional<double> ratio = {});

// For "status.json".
void write_job_status(const VideoJobContext& job, const std::string& step, const std::string& label,
                      bool done, const std::optional<std::string>& error = {});

}  // namespace app
