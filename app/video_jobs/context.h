// Everything that a running job needs, and how it reports progress.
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

    // Once the program is quitting, nothing more is written: child processes are ended, which would look like
    // failures of the job. The job is started again with the program.
    bool is_over() const { return video_queue(app).is_closed(); }
};

// Reports the step in the job's folder, in its row and to the pages.
void report_analysis_step(const VideoJobContext& job, const std::string& step, const std::string& label,
                          std::optional<double> ratio = {});

// Writes "status.json".
void write_job_status(const VideoJobContext& job, const std::string& step, const std::string& label,
                      bool done, const std::optional<std::string>& error = {});

}  // namespace app
