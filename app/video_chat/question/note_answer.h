// Answers like an expert, using a server's notes without revealing where they come from.
#pragma once

#include "video_chat/question/chosen_knowledge.h"
#include "video_chat/reply/reply.h"

namespace app {

// At least one note must be about a topic.
VideoAnswer<ChatReply> answer_from_knowledge(const ChatQuestion& question, const stage::JsonValue& server,
                                             std::vector<StoredKnowledgeNote> notes);

std::string expert_prompt(const ChatQuestion& question, const stage::JsonValue& server,
                          const ChosenKnowledge& knowledge);

}  // namespace app
