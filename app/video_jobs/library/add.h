// New jobs, from addresses and files. Errors are texts for users.
#pragma once

#include "video_jobs/context.h"

namespace app {

// Trimmed, without "#", each once, at most 30.
std::vector<std::string> normalize_video_tags(const std::vector<std::string>& tags);

// A job for each source, in their order; they wait in the queue. A film that the library has already keeps
// its job. One bad source refuses all.
VideoAnswer<std::vector<std::string>> create_video_jobs(App& app, const std::vector<std::string>& sources,
                                                        const std::string& domain,
                                                        const std::vector<std::string>& tags);

}  // namespace app
