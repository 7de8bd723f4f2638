// Answers as somebody who knows the field: out of a server's notes, and without telling where they come from.
#pragma once

#include "video_chat/reply.h"
#include "video_chat/store.h"

namespace app {

// At least one of them is on a topic.
VideoAnswer<ChatReply> answer_from_knowledge(const ChatQuestion& question, const stage::JsonValue& server,
                                             std::vector<StoredKnowledgeNote> notes);

// What of the notes goes into a prompt.
struct ChosenKnowledge {
    std::string persona;
    std::vector<KnowledgeNote> topics;   // all of them
    std::vector<KnowledgeNote> nearest;  // to the question, the best first
    std::vector<std::string> words;      // lines of the glossary that the conversation touches
};
ChosenKnowledge choose_knowledge(const ChatQuestion& question, std::vector<StoredKnowledgeNote> notes);
std::string expert_prompt(const ChatQuestion& question, const stage::JsonValue& server,
                          const ChosenKnowledge& knowledge);

// Questions that could follow an answer: up to two that the model wrote, and up to two that the nearest notes
// answer, the nearest to the answer first.
std::vector<std::string> choose_suggestions(const ChatQuestion& question, const ChosenKnowledge& knowledge,
                                            std::string_view answer, const std::vector<std::string>& written);

}  // namespace app
