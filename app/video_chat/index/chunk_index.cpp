#include "video_chat/index/chunk_index.h"

#include <algorithm>
#include <cmath>

#include "base/parallel.h"
#include "video_chat/index/indexed_videos.h"

namespace app {

using namespace stage;

namespace {

// ---- Ranking

struct NearChunk {
    const std::string* video;
    const std::string* chunk;
    float score;
};

bool lets_through(const ChunkFilter& filter, const IndexedVideo& video) {
    return (filter.domain.empty() || filter.domain == video.domain) &&
           (!filter.videos || filter.videos->contains(video.id));
}

// `score` gives, for a video, what gives a chunk's score by its place there.
template <class Score>
std::vector<NearChunk> rank_chunks(const std::vector<IndexedVideo>& videos, const ChunkFilter& filter,
                                   size_t most, const Score& score) {
    std::vector<std::vector<RankedVector>> best(videos.size());
    parallel_for(videos.size(), [&](size_t at) {
        if (!lets_through(filter, videos[at])) return;
        const IndexedTexts& texts = *videos[at].texts;
        const auto score_of = score(texts);
        std::vector<RankedVector> scores;
        scores.reserve(texts.chunks.size());
        for (size_t i = 0; i < texts.chunks.size(); ++i) {
            if (filter.kind.empty() || filter.kind == texts.chunks[i].kind)
                scores.push_back({i, score_of(i)});
        }
        best[at] = keep_best(std::move(scores), most);
    });
    std::vector<NearChunk> candidates;
    std::vector<RankedVector> ranked;
    for (size_t at = 0; at < videos.size(); ++at) {
        for (const RankedVector& near : best[at]) {
            ranked.push_back({candidates.size(), near.score});
            candidates.push_back({&videos[at].id, &videos[at].texts->chunks[near.index].id, near.score});
        }
    }
    std::vector<NearChunk> chosen;
    for (const RankedVector& near : keep_best(std::move(ranked), most))
        chosen.push_back(candidates[near.index]);
    return chosen;
}

// ---- How it is written

// What letters of a question say of a text.
struct LetterWeights {
    std::vector<float> weights;  // the fewer texts have them, the more
    float usual_size = 1;        // of a text; a longer one has more of everything
};

LetterWeights weigh_letters(const std::vector<IndexedVideo>& videos, const LetterGroups& question) {
    const auto counts = parallel_map<std::vector<uint32_t>>(videos.size(), [&](size_t at) {
        std::vector<uint32_t> having(question.size());
        for (size_t i = 0; i < question.size(); ++i)
            videos[at].texts->letters.each_text_with(question[i], [&](size_t) { ++having[i]; });
        return having;
    });
    size_t size = 0, texts = 0;
    std::vector<float> having(question.size());
    for (size_t at = 0; at < videos.size(); ++at) {
        size += videos[at].texts->letters.size();
        texts += videos[at].texts->chunks.size();
        for (size_t i = 0; i < having.size(); ++i) having[i] += float(counts[at][i]);
    }
    LetterWeights weights;
    for (float count : having)
        weights.weights.push_back(std::log(1 + (float(texts) - count + 0.5f) / (count + 0.5f)));
    if (size) weights.usual_size = float(size) / float(texts);
    return weights;
}

// ---- Texts

VideoAnswer<std::vector<LocalChunk>> read_chunks(Database& database, const char* condition,
                                                 const std::vector<SqlValue>& values) {
    std::vector<LocalChunk> chunks;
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
        // A build may just have removed it.
        for (LocalChunk& chunk : TRY(read_chunks(database, "WHERE c.job_id = ?1 AND c.chunk_id = ?2",
                                                 {*near.video, *near.chunk}))) {
            chunk.score = near.score;
            found.push_back(std::move(chunk));
        }
    }
    return found;
}

}  // namespace

VideoAnswer<std::vector<LocalChunk>> find_near_chunks(Database& database, const Vector& question, size_t most,
                                                      const ChunkFilter& filter) {
    const std::vector<IndexedVideo> videos = TRY(read_indexed_videos(database));
    const auto score = [&](const IndexedTexts& texts) {
        return [&](size_t i) {
            return dot_product(question,
                               std::span(texts.numbers).subspan(texts.chunks[i].begin, texts.chunks[i].size));
        };
    };
    return read_near_chunks(database, rank_chunks(videos, filter, most, score));
}

VideoAnswer<std::vector<LocalChunk>> find_alike_chunks(Database& database, std::string_view question,
                                                       size_t most, const ChunkFilter& filter) {
    const std::vector<IndexedVideo> videos = TRY(read_indexed_videos(database));
    LetterGroups letters = letter_groups(question);
    std::ranges::sort(letters);
    letters.erase(std::ranges::unique(letters).begin(), letters.end());
    const LetterWeights weights = weigh_letters(videos, letters);
    const auto score = [&](const IndexedTexts& texts) {
        std::vector<float> shared(texts.chunks.size());
        for (size_t i = 0; i < letters.size(); ++i)
            texts.letters.each_text_with(letters[i],
                                         [&](size_t text) { shared[text] += weights.weights[i]; });
        return [&, shared = std::move(shared)](size_t i) {
            return shared[i] / (1 + 1.2f * float(texts.letters.size_of(i)) / weights.usual_size);
        };
    };
    std::vector<NearChunk> alike = rank_chunks(videos, filter, most, score);
    std::erase_if(alike, [](const NearChunk& chunk) { return chunk.score <= 0; });
    return read_near_chunks(database, alike);
}

VideoAnswer<std::vector<LocalChunk>> list_video_chunks(Database& database, const std::string& video) {
    return read_chunks(database, "WHERE c.job_id = ?1 ORDER BY c.rowid", {video});
}

void forget_chunk_vectors(const std::string& video) {
    forget_indexed_video(video);
}

}  // namespace app
