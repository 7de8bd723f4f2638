// Which videos a knowledge server is made of.
#pragma once

#include "base/json/value.h"
#include "video_store/library/job_list.h"

namespace app {

// `server`: its definition. What it excludes is never taken, what it lists always; its rule decides the rest.
bool mcp_server_selects_video(const stage::JsonValue& server, const VideoJobEntry& video);

}  // namespace app
