// The local copy of the back end's knowledge servers.
#pragma once

#include "command/command.h"
#include "video_chat/knowledge/store.h"

namespace app {

// Stores definitions from the back end, and removes notes of earlier servers with the same names.
VideoAnswer<void> keep_mcp_servers(const stage::JsonValue::Array& servers);

// Finds a server's definition by the name in its address or by its public ID. If the back end can't be
// reached, uses the last copy.
VideoAnswer<std::optional<stage::JsonValue>> find_mcp_server(App& app, const std::string& mcp);

// Names that the owner wants to hide.
std::vector<std::string> server_hidden_names(const stage::JsonValue& server);

// Returns the stored notes, or else the back end's. There are none until it has finished them.
VideoAnswer<std::vector<StoredKnowledgeNote>> get_server_notes(App& app, const std::string& slug);

}  // namespace app
