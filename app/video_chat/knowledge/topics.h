// What a server's videos teach, sorted by topic rather than by video.
#pragma once

#include "video_steps/step.h"
#include "video_text/chunks.h"

namespace app {

struct KnowledgeChunk {
    std::string key;  // the video's id, a colon and the text's
    std::string kind, label, text;
};
// What a server's knowledge is made of.
struct ServerMaterial {
    stage::JsonValue server;  // its definition
    uint64_t videos = 0;
    std::vector<std::string> channels = {};
    std::vector<KnowledgeChunk> chunks = {}, terms = {};  // `terms`: meanings of words
};

struct KnowledgeTopic {
    std::string title, about;
    std::vector<size_t> chunks;  // their places among the material's
};
struct TopicSplit {
    std::vector<KnowledgeTopic> topics;  // at least one
    std::vector<std::string> names;      // of the videos' channels and presenters, to be hidden
};
VideoAnswer<TopicSplit> split_into_topics(const AiClient& client, const ServerMaterial& material);

std::string topic_split_prompt(const ServerMaterial& material);
std::vector<KnowledgeTopic> read_topics(const stage::JsonValue& answer, size_t chunk_count);

}  // namespace app
