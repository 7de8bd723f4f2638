// Answers a question that was put to a knowledge server of the back end.
#pragma once

#include "video_chat/reply/reply.h"

namespace app {

// Out of its notes, or of its videos' texts while it has none.
VideoAnswer<ChatReply> answer_from_server(ChatQuestion question, const stage::JsonValue& server);

}  // namespace app
