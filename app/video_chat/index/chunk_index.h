// What is known of the videos, in small texts found by their meaning and by their words.
#pragma once

#include <set>

#include "base/json/record.h"
#include "video_store/products/vectors.h"
#include "video_store/query.h"

namespace app {

struct LocalChunk {
    std::string video, chunk, kind, label, text;
    std::string title, domain, category;  // the video's
    std::string source = {};              // pages expect it, though it is empty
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
    const std::set<std::string>* videos = nullptr;  // none: all
};

// Best first.
VideoAnswer<std::vector<LocalChunk>> find_near_chunks(Database& database, const Vector& meaning, size_t most,
                                                      const ChunkFilter& filter = {});
struct FoundChunks {
    std::vector<LocalChunk> near;
    // By how the texts and the titles of their videos are written: names, numbers and rare words, of which
    // vectors know little. A word says the more, the fewer texts have it.
    std::vector<LocalChunk> alike;
};
// Of both at most so many.
VideoAnswer<FoundChunks> find_chunks(Database& database, const Vector& meaning, std::string_view words,
                                     size_t most, const ChunkFilter& filter = {});
// In the order in which they were learned.
VideoAnswer<std::vector<LocalChunk>> list_video_chunks(Database& database, const std::string& video);

}  // namespace app
