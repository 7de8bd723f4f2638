// The library's list, after it was brought in line with the disk and with what runs.
#pragma once

#include "video_jobs/context.h"
#include "video_store/library/job_list.h"

namespace app {

VideoAnswer<std::vector<VideoJobEntry>> list_video_jobs(App& app);

// A small picture of a job, made of its first still; that one itself when it can't be made.
std::filesystem::path job_thumbnail_path(const std::filesystem::path& folder,
                                         const std::filesystem::path& frame);

}  // namespace app
