// Builds what a knowledge server knows, on this computer, and hands it to the back end.
#pragma once

#include "command/command.h"
#include "video_chat/knowledge/topics.h"

namespace app {

// Some forty questions to a model, so minutes. What the back end answers in the end.
VideoAnswer<stage::JsonValue> build_mcp_knowledge(App& app, const std::string& slug);

// What the server's videos teach. Of those with one title only the newest counts.
VideoAnswer<ServerMaterial> collect_server_material(stage::JsonValue server);

}  // namespace app
