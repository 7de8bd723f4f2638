// Splits what a video teaches into short texts that can be found one by one.
#pragma once

#include "base/json/record.h"

namespace app {

struct VideoChunk {
    std::string id;  // stays the same for the same data, so that results for a text can be reused
    std::string kind, label, text;
    bool operator==(const VideoChunk&) const = default;
};
constexpr auto json_record(VideoChunk*) {
    using stage::json_member, stage::Required;
    return stage::json_members("VideoChunk", json_member<&VideoChunk::id>("id", Required),
                               json_member<&VideoChunk::kind>("kind", Required),
                               json_member<&VideoChunk::label>("label", Required),
                               json_member<&VideoChunk::text>("text", Required));
}

using VideoChunks = std::vector<VideoChunk>;

// Ignores empty texts, and everything after the first 400. Cuts long labels and texts.
void push_video_chunk(VideoChunks& chunks, std::string id, std::string_view kind, std::string_view label,
                      std::string_view text);

// Trims the parts and leaves out empty ones.
std::string join_nonblank_parts(std::initializer_list<std::string_view> parts, std::string_view separator);
// Joins the texts in a list.
std::string string_items_joined(const stage::JsonValue& list, std::string_view separator = ", ");

}  // namespace app
