// What the video site says of a video, on its page and by yt-dlp. Errors are texts for users.
#pragma once

#include "base/json/value.h"
#include "video_store/query.h"

namespace app {

// Whether its page names the video a paid promotion; none when the page couldn't be read.
std::optional<bool> read_paid_promotion(const std::string& video_id);

// The numbers of its viewers, with its most liked comments. Takes minutes.
VideoAnswer<stage::JsonValue> fetch_video_comments(const std::filesystem::path& program,
                                                   const std::string& address);

}  // namespace app
