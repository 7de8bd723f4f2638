// What of a server's notes goes into the prompt for a question.
#pragma once

#include "video_chat/knowledge/store.h"
#include "video_chat/reply/talk.h"

namespace app {

struct ChosenKnowledge {
    std::string persona;
    std::vector<KnowledgeNote> topics;   // all of them
    std::vector<KnowledgeNote> nearest;  // to the question, the best first
    std::vector<std::string> words;      // lines of the glossary that the conversation touches
};
ChosenKnowledge choose_knowledge(const ChatQuestion& question, std::vector<StoredKnowledgeNote> notes);

}  // namespace app
