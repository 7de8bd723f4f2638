// Creates jobs from addresses and files. Errors are texts for users.
#pragma once

#include "video_jobs/context.h"

namespace app {

// Trims tags and removes "#" and duplicates. Returns up to 30.
std::vector<std::string> normalize_video_tags(const std::vector<std::string>& tags);

// Queues a job for each source and returns them in order. Videos that are already in the library keep their
// job. One invalid source refuses all.
VideoAnswer<std::vector<std::string>> create_video_jobs(App& app, const std::vector<std::string>& sources,
                                                        const std::string& domain,
                                                        const std::vector<std::string>& tags);

}  // namespace app
