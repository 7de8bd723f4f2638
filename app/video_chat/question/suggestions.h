// Suggests further questions.
#pragma once

#include "video_chat/knowledge/note.h"
#include "video_chat/reply/talk.h"

namespace app {

// Returns up to two questions that the model wrote, and up to two that are answered by the nearest notes.
// Those closest to the answer come first.
std::vector<std::string> choose_suggestions(const ChatQuestion& question,
                                            std::span<const KnowledgeNote> nearest, std::string_view answer,
                                            const std::vector<std::string>& written);

}  // namespace app
