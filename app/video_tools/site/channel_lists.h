// What a channel has: the video site's lists by yt-dlp. Errors are texts for users.
#pragma once

#include "base/json/value.h"
#include "video_store/channels/channels.h"

namespace app {

struct ChannelListing {
    std::string title, handle;
    std::vector<ChannelVideoEntry> videos;
};

// Both lists of a channel, `id` being what parse_channel_input gives. One that a channel doesn't have is
// empty.
VideoAnswer<ChannelListing> list_channel(const std::string& id);
// The same out of what the program printed of them.
ChannelListing read_channel_lists(const stage::JsonValue& videos, const stage::JsonValue& shorts);

}  // namespace app
