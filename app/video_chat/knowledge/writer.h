// Writes a server's notes, which contain what an expert would know after watching all of its videos.
#pragma once

#include "video_chat/knowledge/note.h"
#include "video_chat/knowledge/topics.h"

namespace app {

// Returns a note for each topic, in order. `starting` gets the number of notes begun so far.
VideoAnswer<std::vector<KnowledgeNote>> write_notes(const AiClient& client, const ServerMaterial& material,
                                                    const std::vector<KnowledgeTopic>& topics,
                                                    const std::vector<std::string>& hidden_names,
                                                    const std::function<void(size_t)>& starting);
// Describes how such an expert thinks.
VideoAnswer<KnowledgeNote> write_perspective(const AiClient& client, const ServerMaterial& material,
                                             const std::vector<KnowledgeNote>& notes);
// Returns the glossary, divided into notes that fit into a prompt. Doesn't ask a model.
std::vector<KnowledgeNote> glossary_notes(const std::vector<KnowledgeChunk>& terms);

std::string note_prompt(const ServerMaterial& material, const KnowledgeTopic& topic,
                        const std::vector<std::string>& hidden_names);
std::vector<NoteQuestion> read_note_questions(const stage::JsonValue& answer);

}  // namespace app
