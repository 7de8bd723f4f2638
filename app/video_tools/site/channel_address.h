// Reads addresses of channels as people type or paste them.
#pragma once

#include <optional>
#include <string>
#include <string_view>

namespace app {

// Returns the same text for all pages of a channel, or nothing if this isn't a channel's address.
std::optional<std::string> parse_channel_input(std::string_view input);
std::optional<std::string> parse_instagram_handle(std::string_view address);

}  // namespace app
