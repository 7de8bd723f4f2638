// Channels that the user follows: their lists are fetched, and stored as the newest ones.
#pragma once

#include "video_jobs/context.h"
#include "video_store/channels/channels.h"

namespace app {

// `input`: a channel as people write it, or the id of a stored one. For reels it waits for the user.
VideoAnswer<ChannelDetail> fetch_channel(App& app, const std::string& input);

}  // namespace app
