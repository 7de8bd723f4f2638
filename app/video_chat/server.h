// A knowledge server of the back end, as a question is put to it.
#pragma once

#include "video_chat/reply.h"

namespace app {

// By its address name or its public id; its definition. The last ones that the back end told stay here, for
// when it can't be reached.
VideoAnswer<std::optional<stage::JsonValue>> find_mcp_server(App& app, const std::string& mcp);

// Out of its notes, or of its videos' texts while it has none.
VideoAnswer<ChatReply> answer_from_server(ChatQuestion question, const stage::JsonValue& server);

// The names that its owner wants hidden.
std::vector<std::string> server_hidden_names(const stage::JsonValue& server);

}  // namespace app
