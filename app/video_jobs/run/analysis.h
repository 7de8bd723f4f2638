// Analyses a new video, from its address or file to a result that the library can show.
#pragma once

#include "video_jobs/context.h"

namespace app {

// Whether the source is an address instead of a file.
bool is_web_address(std::string_view source);

// Gets the video, recognises its speech, stores the result, and then learns from the video. If learning
// fails, the analysis is still valid.
VideoAnswer<void> ingest_video_source(const VideoJobContext& job, const std::string& source);

}  // namespace app
