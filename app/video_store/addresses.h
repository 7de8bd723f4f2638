// Addresses of the video site.
#pragma once

#include <optional>
#include <string>
#include <string_view>

namespace app {

// The 11 characters that name a video, in whatever form of its address. None for all other texts.
std::optional<std::string> parse_youtube_video_id(std::string_view text);

}  // namespace app
