// Collects the reels of an account. No program can list them, so the user opens them in a window. A script in
// these pages finds the reels and sends them by navigating to an address that doesn't exist.
#pragma once

#include "platform/platform.h"
#include "video_tools/site/channel_lists.h"

namespace app {

// Waits until the reels arrive or the window is closed, so never call it on the main thread. There is only
// one window: a second collection ends the first.
VideoAnswer<ChannelListing> collect_reels(Platform& platform, const std::string& account);

// Returns nothing if the address contains no reels.
std::optional<VideoAnswer<std::vector<ChannelVideoEntry>>> read_handed_reels(std::string_view address);

}  // namespace app
