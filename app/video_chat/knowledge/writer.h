// Writes a server's notes: what a person would know who had learned all that its videos teach.
#pragma once

#include "video_chat/knowledge/note.h"
#include "video_chat/knowledge/topics.h"

namespace app {

// One for each topic, in their order. `starting` hears how many were begun.
VideoAnswer<std::vector<KnowledgeNote>> write_notes(const AiClient& client, const ServerMaterial& material,
                                                    const std::vector<KnowledgeTopic>& topics,
                                                    const std::vector<std::string>& hidden_names,
                                                    const std::function<void(size_t)>& starting);
// How such a person thinks.
VideoAnswer<KnowledgeNote> write_perspective(const AiClient& client, const ServerMaterial& material,
                                             const std::vector<KnowledgeNote>& notes);
// The meanings of words, in notes that a prompt can hold. Asks nobody.
std::vector<KnowledgeNote> glossary_notes(const std::vector<KnowledgeChunk>& terms);

std::string note_prompt(const ServerMaterial& material, const KnowledgeTopic& topic,
                        const std::vector<std::string>& hidden_names);
std::vector<NoteQuestion> read_note_questions(const stage::JsonValue& answer);

}  // namespace app
