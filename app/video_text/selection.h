// Decides which videos belong to a knowledge server.
#pragma once

#include "base/json/value.h"
#include "video_store/library/job_list.h"

namespace app {

// `server` is its definition. Excluded videos never belong to it, listed ones always do, and its rule decides
// about the others.
bool mcp_server_selects_video(const stage::JsonValue& server, const VideoJobEntry& video);

}  // namespace app
