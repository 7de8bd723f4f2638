// Sorts the knowledge from a server's videos by topic instead of by video.
#pragma once

#include "video_steps/chunks.h"
#include "video_steps/step.h"

namespace app {

struct KnowledgeChunk {
    std::string key;  // the IDs of the video and the text, separated by a colon
    std::string kind, label, text;
};
// The material for a server's knowledge.
struct ServerMaterial {
    stage::JsonValue server;  // its definition
    uint64_t videos = 0;
    std::vector<std::string> channels = {};
    std::vector<KnowledgeChunk> chunks = {}, terms = {};  // `terms` are explanations of words
};

struct KnowledgeTopic {
    std::string title, about;
    std::vector<size_t> chunks;  // indices into the material's chunks
};
struct TopicSplit {
    std::vector<KnowledgeTopic> topics;  // never empty
    std::vector<std::string> names;      // of channels and presenters, which must be hidden
};
VideoAnswer<TopicSplit> split_into_topics(const AiClient& client, const ServerMaterial& material);

std::string topic_split_prompt(const ServerMaterial& material);
std::vector<KnowledgeTopic> read_topics(const stage::JsonValue& answer, size_t chunk_count);

}  // namespace app
