// Fetches and stores the lists of channels that the user follows.
#pragma once

#include "video_jobs/context.h"
#include "video_store/channels/channels.h"

namespace app {

// `input` is a channel as people write it, or the ID of a stored one. For reels, this waits for the user.
VideoAnswer<ChannelDetail> fetch_channel(App& app, const std::string& input);

}  // namespace app
