// A new video, from its address or file to a result that the library can show.
#pragma once

#include "video_jobs/context.h"

namespace app {

// Whether a source is an address, and no file.
bool is_web_address(std::string_view source);

// Gets the video, hears what is said in it, stores the result and goes on with what can be learned from it. A
// failure there leaves the analysis good.
VideoAnswer<void> ingest_video_source(const VideoJobContext& job, const std::string& source);

}  // namespace app
