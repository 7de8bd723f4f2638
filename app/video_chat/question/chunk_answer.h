// Answers a question from the texts of the index. Uses those nearest to the question, and all texts of the
// videos that it is about.
#pragma once

#include "video_chat/index/chunk_index.h"
#include "video_chat/reply/reply.h"

namespace app {

struct ChunkAnswerRequest {
    std::string guidance = {};                             // written by the owner of the server
    std::optional<std::set<std::string>> job_filter = {};  // only these videos; nothing: all
};
VideoAnswer<ChatReply> answer_from_chunks(const ChatQuestion& question,
                                          const ChunkAnswerRequest& request = {});

struct LocalVideoRow {
    std::string job_id, title, category, summary;
};
// The part of the library that the model sees.
struct AnswerMaterial {
    std::vector<LocalVideoRow> videos;
    std::vector<LocalChunk> chunks;
};
// Searches by words and by meaning, as each finds texts that the other misses.
VideoAnswer<AnswerMaterial> choose_answer_material(std::string_view search, const Vector& meaning,
                                                   const std::optional<std::set<std::string>>& job_filter);
std::string chunk_answer_prompt(const ChatQuestion& question, const AnswerMaterial& material,
                                std::string_view guidance);

}  // namespace app
