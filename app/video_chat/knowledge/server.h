// A knowledge server of the back end, as this computer knows it.
#pragma once

#include "command/command.h"
#include "video_chat/knowledge/store.h"

namespace app {

// The definitions that the back end told. Notes of another server that had one of their names go.
VideoAnswer<void> keep_mcp_servers(const stage::JsonValue::Array& servers);

// By its address name or its public id; its definition. The last ones that the back end told stay here, for
// when it can't be reached.
VideoAnswer<std::optional<stage::JsonValue>> find_mcp_server(App& app, const std::string& mcp);

// The names that its owner wants hidden.
std::vector<std::string> server_hidden_names(const stage::JsonValue& server);

// Those that are kept here, else the back end's; none while it has none that are finished.
VideoAnswer<std::vector<StoredKnowledgeNote>> get_server_notes(App& app, const std::string& slug);

}  // namespace app
