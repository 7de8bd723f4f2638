// Answers a question to one of the back end's knowledge servers.
#pragma once

#include "video_chat/reply/reply.h"

namespace app {

// Uses the server's notes, or the texts of its videos if it has no notes yet.
VideoAnswer<ChatReply> answer_from_server(ChatQuestion question, const stage::JsonValue& server);

}  // namespace app
