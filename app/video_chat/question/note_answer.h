// Answers as somebody who knows the field: out of a server's notes, and without telling where they come from.
#pragma once

#include "video_chat/question/chosen_knowledge.h"
#include "video_chat/reply/reply.h"

namespace app {

// At least one of them is on a topic.
VideoAnswer<ChatReply> answer_from_knowledge(const ChatQuestion& question, const stage::JsonValue& server,
                                             std::vector<StoredKnowledgeNote> notes);

std::string expert_prompt(const ChatQuestion& question, const stage::JsonValue& server,
                          const ChosenKnowledge& knowledge);

}  // namespace app
