// Turns pictures of products into vectors that describe how they look, on this computer. Errors are texts for
// users.
#pragma once

#include "base/json/value.h"
#include "command/command.h"
#include "video_store/query.h"

namespace app {

bool image_embed_tool_ready();

// Takes {"items": [{"key", "path", "box", "crop_out"}, …]}. If there is a box, only that part of the picture
// is used, and saved as `crop_out`. Returns a list of numbers for each key whose picture could be read.
VideoAnswer<stage::JsonValue> run_image_embed(const stage::JsonValue& request);

// Downloads everything that is needed, and reports progress by "video-embed-progress".
VideoAnswer<void> install_image_embed_tool(App& app);

}  // namespace app
