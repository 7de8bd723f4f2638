// Pictures of products as vectors of how they look, made on this computer. Errors are texts for users.
#pragma once

#include "base/json/value.h"
#include "command/command.h"
#include "video_store/query.h"

namespace app {

bool image_embed_tool_ready();

// {"items": [{"key", "path", "box", "crop_out"}, …]}: with a box only that part of the picture counts, which
// is saved as `crop_out`. The answer has a list of numbers for each key whose picture could be read.
VideoAnswer<stage::JsonValue> run_image_embed(const stage::JsonValue& request);

// Fetches all that it needs. Tells of its steps by "video-embed-progress".
VideoAnswer<void> install_image_embed_tool(App& app);

}  // namespace app
