// Analyses a new video, from its address or file to a result that the library can show.
#pragma once

#include "video_jobs/context.h"
#include "video_tools/download.h"

namespace app {

// Whether the source is an address instead of a file.
bool is_web_address(std::string_view source);

// What is left of a film that was taken apart has no sound. The player and films made after this one use the
// user's own file instead, as long as it is there. Downloaded films have the same name.
void keep_whole(const std::filesystem::path& film, const std::filesystem::path& folder);

// Gets a video from the web. Returns nothing if the site is so slow that other downloads should go first.
VideoAnswer<std::optional<DownloadedVideo>> fetch_video_source(const VideoJobContext& job,
                                                               const std::string& address);
// Recognises the video's speech, stores the result, and then learns from the video. If learning fails, the
// analysis is still valid.
VideoAnswer<void> ingest_video_source(const VideoJobContext& job, const std::string& source,
                                      DownloadedVideo video);

}  // namespace app
