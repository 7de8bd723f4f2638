/*
 * Searches chunks by the meaning of their vectors and by the spelling of their texts. Both
 * rankings work on groups of videos held in memory and share rank_chunks, differing in the
 * function that scores a chunk. Their results point into those groups, so the groups must live
 * until read_near_chunks is done. Only there are the texts read from the database, with one query
 * for each ranked chunk, which keeps the order.
 */
#include "video_chat/index/chunk_index.h"

#include <algorithm>

#include "base/parallel.h"
#include "video_chat/index/alike.h"

namespace app {

using namespace stage;

namespace {

// ---- Ranking

struct NearChunk {
    const IndexedVideo* video;
    size_t chunk;
    float score;
};

// The index in a RankedVector is the chunk's position in `chunks`, which leads back from the
// ranked scores to the chunks.
std::vector<NearChunk> keep_best_chunks(const std::vector<NearChunk>& chunks, size_t most) {
    std::vector<RankedVector> ranked;
    ranked.reserve(chunks.size());
    for (const NearChunk& chunk : chunks) ranked.push_back({ranked.size(), chunk.score});
    std::vector<NearChunk> best;
    for (const RankedVector& near : keep_best(std::move(ranked), most)) best.push_back(chunks[near.index]);
    return best;
}

// A null `videos` lets all videos through, but an empty set lets none through.
bool lets_through(const ChunkFilter& filter, const IndexedVideo& video) {
    return (filter.domain.empty() || filter.domain == video.domain) &&
           (!filter.videos || filter.videos->contains(video.id));
}

// `score` takes a group and returns a function for the scores of its chunks.
template <class Score>
std::vector<NearChunk> rank_chunks(const std::vector<VideoGroup>& groups, const ChunkFilter& filter,
                                   size_t most, const Score& score) {
    // Cutting each group to `most` loses nothing, since a chunk among the best overall is also
    // among the best of its group. With `most` 2, groups scoring 0.9, 0.8, 0.7 and 0.6, 0.1 leave
    // four candidates, then 0.9 and 0.8. Groups may be scored at the same time, so `score` must
    // not change shared data.
    const auto best = parallel_map<std::vector<NearChunk>>(groups.size(), [&](size_t at) {
        std::vector<NearChunk> chunks;
        const auto score_of = score(groups[at]);
        for (const auto& video : groups[at].videos) {
            if (!lets_through(filter, *video)) continue;
            for (size_t i = 0; i < video->chunks.size(); ++i) {
                if (filter.kind.empty() || filter.kind == video->chunks[i].kind)
                    chunks.push_back({video.get(), i, score_of(*video, i)});
            }
        }
        return keep_best_chunks(chunks, most);
    });
    std::vector<NearChunk> all;
    for (const auto& of_group : best) all.insert(all.end(), of_group.begin(), of_group.end());
    return keep_best_chunks(all, most);
}

std::vector<NearChunk> rank_near(const std::vector<VideoGroup>& groups, const Vector& meaning, size_t most,
                                 const ChunkFilter& filter) {
    const auto score = [&](const IndexedVideo& video, size_t i) {
        const IndexedVideo::Chunk& chunk = video.chunks[i];
        return dot_product(meaning, std::span(video.numbers).subspan(chunk.begin, chunk.size));
    };
    return rank_chunks(groups, filter, most, [&](const VideoGroup&) { return score; });
}

std::vector<NearChunk> rank_alike(const std::vector<VideoGroup>& groups, std::string_view words, size_t most,
                                  const ChunkFilter& filter) {
    // Weighed over all groups before filtering, so the filter doesn't change how much a word
    // counts.
    const WeighedLetters letters = weigh_letters(groups, words);
    std::vector<NearChunk> alike = rank_chunks(groups, filter, most, [&](const VideoGroup& group) {
        return [scores = compare_texts(letters, *group.letters)](const IndexedVideo& video, size_t i) {
            // The scores cover the whole group. If its videos have 3 and 2 chunks, the second one
            // starts at 3, and its chunk 1 reads scores[4].
            return scores[video.first_text + i];
        };
    });
    // A score of zero or less is no match here, so the list can be shorter than `most` or empty.
    // rank_near keeps such chunks.
    std::erase_if(alike, [](const NearChunk& chunk) { return chunk.score <= 0; });
    return alike;
}

// ---- Texts

VideoAnswer<std::vector<LocalChunk>> read_chunks(Database& database, const char* condition,
                                                 const std::vector<SqlValue>& values) {
    std::vector<LocalChunk> chunks;
    // The join leaves out chunks whose video has no row yet, so a video that is half built for the
    // first time isn't shown. `condition` becomes part of the statement as it is, so anything
    // variable belongs in `values`.
    const std::string statement =
        std::string(
            "SELECT c.job_id, c.chunk_id, c.kind, c.label, c.text, v.title, v.domain, v.category "
            "FROM local_chunks c JOIN local_videos v ON v.job_id = c.job_id ") +
        condition;
    for (const SqlRow& row : TRY(query_videos(database, statement, values))) {
        LocalChunk& chunk = chunks.emplace_back();
        TRY(read_row(row, chunk.video, chunk.chunk, chunk.kind, chunk.label, chunk.text, chunk.title,
                     chunk.domain, chunk.category));
    }
    return chunks;
}

VideoAnswer<std::vector<LocalChunk>> read_near_chunks(Database& database,
                                                      const std::vector<NearChunk>& ranked) {
    std::vector<LocalChunk> found;
    for (const NearChunk& near : ranked) {
        // The chunk may have been removed by an update just now.
        for (LocalChunk& chunk : TRY(read_chunks(database, "WHERE c.job_id = ?1 AND c.chunk_id = ?2",
                                                 {near.video->id, near.video->chunks[near.chunk].id}))) {
            chunk.score = near.score;
            found.push_back(std::move(chunk));
        }
    }
    return found;
}

}  // namespace

VideoAnswer<std::vector<LocalChunk>> find_near_chunks(Database& database, const Vector& meaning, size_t most,
                                                      const ChunkFilter& filter) {
    const std::vector<VideoGroup> groups = TRY(read_indexed_videos(database));
    return read_near_chunks(database, rank_near(groups, meaning, most, filter));
}

VideoAnswer<FoundChunks> find_chunks(Database& database, const Vector& meaning, std::string_view words,
                                     size_t most, const ChunkFilter& filter) {
    const std::vector<VideoGroup> groups = TRY(read_indexed_videos(database));
    std::vector<NearChunk> near, alike;
    // Each task writes only its own list, and the database isn't used until both are done.
    parallel_for(2, [&](size_t i) {  // the first one mostly waits for memory
        if (i == 0)
            near = rank_near(groups, meaning, most, filter);
        else
            alike = rank_alike(groups, words, most, filter);
    });
    FoundChunks found;
    found.near = TRY(read_near_chunks(database, near));
    found.alike = TRY(read_near_chunks(database, alike));
    return found;
}

VideoAnswer<std::vector<LocalChunk>> list_video_chunks(Database& database, const std::string& video) {
    return read_chunks(database, "WHERE c.job_id = ?1 ORDER BY c.rowid", {video});
}

}  // namespace app
