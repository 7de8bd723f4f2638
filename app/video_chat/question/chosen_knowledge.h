// Chooses the parts of a server's notes that go into the prompt for a question.
#pragma once

#include "video_chat/knowledge/store.h"
#include "video_chat/reply/talk.h"

namespace app {

struct ChosenKnowledge {
    std::string persona;
    std::vector<KnowledgeNote> topics;   // all notes about topics
    std::vector<KnowledgeNote> nearest;  // those nearest to the question, best first
    std::vector<std::string> words;      // lines of the glossary for words in the conversation
};
ChosenKnowledge choose_knowledge(const ChatQuestion& question, std::vector<StoredKnowledgeNote> notes);

}  // namespace app
