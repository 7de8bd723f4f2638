// Builds the knowledge of a server on this computer and sends it to the back end.
#pragma once

#include "command/command.h"
#include "video_chat/knowledge/topics.h"

namespace app {

// Takes minutes, since it asks a model about forty questions. Returns the back end's answer.
VideoAnswer<stage::JsonValue> build_mcp_knowledge(App& app, const std::string& slug);

// Collects the knowledge from the server's videos. If several have the same title, only the latest is used.
VideoAnswer<ServerMaterial> collect_server_material(stage::JsonValue server);

}  // namespace app
