#include "video_chat/index/chunk_index.h"

#include <algorithm>
#include <cmath>
#include <memory>
#include <mutex>
#include <unordered_map>

#include "base/parallel.h"
#include "video_chat/index/letters.h"

namespace app {

using namespace stage;

namespace {

// Of one video. Nobody changes them, so many questions can read them while others are replaced.
struct VideoVectors {
    struct Chunk {
        std::string id, kind;
        size_t begin = 0, size = 0;  // in `numbers`
        LetterGroups letters;
    };
    std::vector<Chunk> chunks;
    Vector numbers;  // one behind the other, which memory reads fastest
};

using VideoVectorsPtr = std::shared_ptr<const VideoVectors>;

struct IndexedVideo {
    std::string id, domain;
    VideoVectorsPtr vectors = nullptr;
};

VideoAnswer<VideoVectorsPtr> read_vectors(Database& database, const std::string& video,
                                          const std::string& title) {
    auto vectors = std::make_shared<VideoVectors>();
    VideoAnswer<void> read;
    std::vector<std::string> texts;
    const auto on_row = [&](SqlRow& row) {
        VideoVectors::Chunk chunk;
        chunk.begin = vectors->numbers.size();
        std::string& text = texts.emplace_back();
        const auto* blob = std::get_if<SqlBlob>(&row[3]);
        if (const auto columns = read_row(row, chunk.id, chunk.kind, text); !columns) read = columns;
        if (!blob) read = fail(wrong_column(3));
        if (!read) return;
        const Vector vector = vector_from_bytes(blob->bytes);
        chunk.size = vector.size();
        vectors->numbers.insert(vectors->numbers.end(), vector.begin(), vector.end());
        vectors->chunks.push_back(std::move(chunk));
    };
    const auto rows = database.each_row(
        "SELECT chunk_id, kind, text, vec FROM local_chunks WHERE job_id = ?1 ORDER BY rowid", {video},
        on_row);
    if (!rows) return fail(video_db_error(rows.error()));
    TRY(std::move(read));
    parallel_for(texts.size(),
                 [&](size_t i) { vectors->chunks[i].letters = letter_groups(title + "\n" + texts[i]); });
    vectors->numbers.shrink_to_fit();
    return vectors;
}

class ChunkIndex {
  public:
    // All videos as they are now.
    VideoAnswer<std::vector<IndexedVideo>> read(Database& database) {
        const std::lock_guard guard(lock_);
        const auto files =
            TRY(query_videos(database, "SELECT file FROM pragma_database_list WHERE name = 'main'"));
        std::string file;
        TRY(read_row(files.front(), file));
        if (file != std::exchange(file_, file)) known_.clear();
        std::vector<IndexedVideo> videos;
        std::unordered_map<std::string, VideoVectorsPtr> present;  // without the videos that are gone
        for (const SqlRow& row :
             TRY(query_videos(database, "SELECT job_id, domain, title FROM local_videos ORDER BY rowid"))) {
            IndexedVideo video;
            std::string title;
            TRY(read_row(row, video.id, video.domain, title));
            VideoVectorsPtr& vectors = known_[video.id];
            if (!vectors) vectors = TRY(read_vectors(database, video.id, title));
            present[video.id] = video.vectors = vectors;
            videos.push_back(std::move(video));
        }
        known_ = std::move(present);
        return videos;
    }

    void forget(const std::string& video) {
        const std::lock_guard guard(lock_);
        known_.erase(video);
    }

  private:
    std::mutex lock_;
    std::string file_;  // tests open several
    std::unordered_map<std::string, VideoVectorsPtr> known_;
};

ChunkIndex& chunk_index() {
    static ChunkIndex& index = *new ChunkIndex;
    return index;
}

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

// `score` tells how near a chunk of a video is.
template <class Score>
std::vector<NearChunk> rank_chunks(const std::vector<IndexedVideo>& videos, const ChunkFilter& filter,
                                   size_t most, const Score& score) {
    std::vector<std::vector<RankedVector>> best(videos.size());
    parallel_for(videos.size(), [&](size_t at) {
        if (!lets_through(filter, videos[at])) return;
        const VideoVectors& vectors = *videos[at].vectors;
        std::vector<RankedVector> scores;
        scores.reserve(vectors.chunks.size());
        for (size_t i = 0; i < vectors.chunks.size(); ++i) {
            const VideoVectors::Chunk& chunk = vectors.chunks[i];
            if (filter.kind.empty() || filter.kind == chunk.kind)
                scores.push_back({i, score(vectors, chunk)});
        }
        best[at] = keep_best(std::move(scores), most);
    });
    std::vector<NearChunk> candidates;
    std::vector<RankedVector> ranked;
    for (size_t at = 0; at < videos.size(); ++at) {
        for (const RankedVector& near : best[at]) {
            ranked.push_back({candidates.size(), near.score});
            candidates.push_back({&videos[at].id, &videos[at].vectors->chunks[near.index].id, near.score});
        }
    }
    std::vector<NearChunk> chosen;
    for (const RankedVector& near : keep_best(std::move(ranked), most))
        chosen.push_back(candidates[near.index]);
    return chosen;
}

// ---- How it is written

// Calls on_shared(place in the question) for what both have.
template <class OnShared>
void each_shared(const LetterGroups& question, const LetterGroups& text, const OnShared& on_shared) {
    auto from = text.begin();
    for (size_t i = 0; i < question.size(); ++i) {
        from = std::lower_bound(from, text.end(), question[i]);
        if (from == text.end()) return;
        if (*from == question[i]) on_shared(i);
    }
}

// What letters of a question say of a text.
struct LetterWeights {
    std::vector<float> weights;  // the fewer texts have them, the more
    float usual_size = 1;        // of a text; a longer one has more of everything
};

LetterWeights weigh_letters(const std::vector<IndexedVideo>& videos, const LetterGroups& question) {
    struct Count {
        std::vector<uint32_t> having;
        size_t size = 0;
    };
    const auto counts = parallel_map<Count>(videos.size(), [&](size_t at) {
        Count count = {std::vector<uint32_t>(question.size())};
        for (const VideoVectors::Chunk& chunk : videos[at].vectors->chunks) {
            count.size += chunk.letters.size();
            each_shared(question, chunk.letters, [&](size_t i) { ++count.having[i]; });
        }
        return count;
    });
    size_t size = 0, texts = 0;
    std::vector<float> having(question.size());
    for (size_t at = 0; at < videos.size(); ++at) {
        size += counts[at].size;
        texts += videos[at].vectors->chunks.size();
        for (size_t i = 0; i < having.size(); ++i) having[i] += float(counts[at].having[i]);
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
    const std::vector<IndexedVideo> videos = TRY(chunk_index().read(database));
    const auto score = [&](const VideoVectors& vectors, const VideoVectors::Chunk& chunk) {
        return dot_product(question, std::span(vectors.numbers).subspan(chunk.begin, chunk.size));
    };
    return read_near_chunks(database, rank_chunks(videos, filter, most, score));
}

VideoAnswer<std::vector<LocalChunk>> find_alike_chunks(Database& database, std::string_view question,
                                                       size_t most, const ChunkFilter& filter) {
    const std::vector<IndexedVideo> videos = TRY(chunk_index().read(database));
    const LetterGroups letters = letter_groups(question);
    const LetterWeights weights = weigh_letters(videos, letters);
    const auto score = [&](const VideoVectors&, const VideoVectors::Chunk& chunk) {
        float shared = 0;
        each_shared(letters, chunk.letters, [&](size_t i) { shared += weights.weights[i]; });
        return shared / (1 + 1.2f * float(chunk.letters.size()) / weights.usual_size);
    };
    std::vector<NearChunk> alike = rank_chunks(videos, filter, most, score);
    std::erase_if(alike, [](const NearChunk& chunk) { return chunk.score <= 0; });
    return read_near_chunks(database, alike);
}

VideoAnswer<std::vector<LocalChunk>> list_video_chunks(Database& database, const std::string& video) {
    return read_chunks(database, "WHERE c.job_id = ?1 ORDER BY c.rowid", {video});
}

void forget_chunk_vectors(const std::string& video) {
    chunk_index().forget(video);
}

}  // namespace app
