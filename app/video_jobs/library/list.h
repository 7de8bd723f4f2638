// Returns the library's list after comparing it with the disk and the running jobs.
#pragma once

#include "video_jobs/context.h"
#include "video_store/library/job_list.h"

namespace app {

VideoAnswer<std::vector<VideoJobEntry>> list_video_jobs(App& app);

// Returns a small picture made from the job's first still, or the still itself if that fails.
std::filesystem::path job_thumbnail_path(const std::filesystem::path& folder,
                                         const std::filesystem::path& frame);

}  // namespace app
