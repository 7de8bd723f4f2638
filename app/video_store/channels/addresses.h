// Addresses of the video site.
#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "base/json/value.h"

namespace app {

// The 11 characters that name a video, in whatever form of its address. None for all other texts.
std::optional<std::string> parse_youtube_video_id(std::string_view text);
// Where a job's video came from: its page, or what the user gave.
std::string video_address(const stage::JsonValue& job);

}  // namespace app
