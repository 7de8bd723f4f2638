// Reads addresses of the video site.
#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "base/json/value.h"

namespace app {

// Returns the 11 characters that identify a video, for any form of its address. Returns nothing for other
// texts.
std::optional<std::string> parse_youtube_video_id(std::string_view text);
// Returns the address of a job's video: its page, or else what the user entered.
std::string video_address(const stage::JsonValue& job);

}  // namespace app
