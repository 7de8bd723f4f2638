// Lists the videos of a channel with yt-dlp. Errors are texts for users.
#pragma once

#include "base/json/value.h"
#include "video_store/channels/channels.h"

namespace app {

struct ChannelListing {
    std::string title, handle;
    std::vector<ChannelVideoEntry> videos;
};

// Returns both lists of a channel. `id` must come from parse_channel_input. If the channel lacks a list, it
// is empty.
VideoAnswer<ChannelListing> list_channel(const std::string& id);
// Reads both lists from the program's output.
ChannelListing read_channel_lists(const stage::JsonValue& videos, const stage::JsonValue& shorts);

}  // namespace app
