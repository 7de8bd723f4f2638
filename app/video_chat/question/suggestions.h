// What could be asked next.
#pragma once

#include "video_chat/knowledge/note.h"
#include "video_chat/reply/talk.h"

namespace app {

// Up to two questions that the model wrote, and up to two that the notes nearest to the last one answer, the
// nearest to the answer first.
std::vector<std::string> choose_suggestions(const ChatQuestion& question,
                                            std::span<const KnowledgeNote> nearest, std::string_view answer,
                                            const std::vector<std::string>& written);

}  // namespace app
