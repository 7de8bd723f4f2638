// The reels of an account, which no program can list: the user collects them in a window of their site. A
// script in its pages finds them, and hands them over by an address that leads nowhere.
#pragma once

#include "platform/platform.h"
#include "video_tools/site/channel_lists.h"

namespace app {

// Waits until they are handed over or the window closes, so never on the main thread. There is one window: a
// second collection ends the first.
VideoAnswer<ChannelListing> collect_reels(Platform& platform, const std::string& account);

// None when the address hands nothing over.
std::optional<VideoAnswer<std::vector<ChannelVideoEntry>>> read_handed_reels(std::string_view address);

}  // namespace app
