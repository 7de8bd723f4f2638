// Knowledge about the videos in short texts, which can be found by meaning and by spelling.
#pragma once

#include <set>

#include "base/json/record.h"
#include "video_store/products/vectors.h"
#include "video_store/query.h"

namespace app {

struct LocalChunk {
    std::string video, chunk, kind, label, text;
    std::string title, domain, category;  // of the video
    std::string source = {};              // pages expect this, although it is empty
    float score = 0;
};
constexpr auto json_record(LocalChunk*) {
    using C = LocalChunk;
    using stage::json_member, stage::Required;
    return stage::json_members(
        "LocalSearchHit", json_member<&C::video>("video", Required),
        json_member<&C::chunk>("chunk", Required), json_member<&C::kind>("kind", Required),
        json_member<&C::label>("label", Required), json_member<&C::text>("text", Required),
        json_member<&C::title>("title", Required), json_member<&C::domain>("domain", Required),
        json_member<&C::category>("category", Required), json_member<&C::source>("source", Required),
        json_member<&C::score>("score", Required));
}

struct ChunkFilter {
    std::string domain = {}, kind = {};             // empty: any
    const std::set<std::string>* videos = nullptr;  // null: all
};

// Best first.
VideoAnswer<std::vector<LocalChunk>> find_near_chunks(Database& database, const Vector& meaning, size_t most,
                                                      const ChunkFilter& filter = {});
struct FoundChunks {
    std::vector<LocalChunk> near;
    // Found by the spelling of the texts and of their videos' titles. This finds names, numbers and rare
    // words, which vectors don't represent well. The fewer texts contain a word, the more it counts.
    std::vector<LocalChunk> alike;
};
// Each list has up to `most` chunks.
VideoAnswer<FoundChunks> find_chunks(Database& database, const Vector& meaning, std::string_view words,
                                     size_t most, const ChunkFilter& filter = {});
// In the order in which they were learned.
VideoAnswer<std::vector<LocalChunk>> list_video_chunks(Database& database, const std::string& video);

}  // namespace app
