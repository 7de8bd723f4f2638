// Addresses of channels, as people type and paste them.
#pragma once

#include <optional>
#include <string>
#include <string_view>

namespace app {

// The one form that names the channel, whatever page of it the address leads to; none for all other texts.
std::optional<std::string> parse_channel_input(std::string_view input);
std::optional<std::string> parse_instagram_handle(std::string_view address);

}  // namespace app
