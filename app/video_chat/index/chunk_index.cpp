#include "video_chat/index/chunk_index.h"

#include <memory>
#include <mutex>
#include <unordered_map>

#include "base/parallel.h"

namespace app {

using namespace stage;

namespace {

// Of one video. Nobody changes them, so many questions can read them while others are replaced.
struct VideoVectors {
    struct Chunk {
        std::string id, kind;
        size_t begin = 0, size = 0;  // in `numbers`
    };
    std::vector<Chunk> chunks;
    Vector numbers;  // one behind the other, which memory reads fastest
};

using VideoVectorsPtr = std::shared_ptr<const VideoVectors>;

struct IndexedVideo {
    std::string id, domain;
    VideoVectorsPtr vectors = nullptr;
};

VideoAnswer<VideoVectorsPtr> read_vectors(Database& database, const std::string& video) {
    auto vectors = std::make_shared<VideoVectors>();
    VideoAnswer<void> read;
    const auto on_row = [&](SqlRow& row) {
        VideoVectors::Chunk chunk;
        chunk.begin = vectors->numbers.size();
        const auto* blob = std::get_if<SqlBlob>(&row[2]);
        if (const auto texts = read_row(row, chunk.id, chunk.kind); !texts) read = texts;
        if (!blob) read = fail(wrong_column(2));
        if (!read) return;
        const Vector vector = vector_from_bytes(blob->bytes);
        chunk.size = vector.size();
        vectors->numbers.insert(vectors->numbers.end(), vector.begin(), vector.end());
        vectors->chunks.push_back(std::move(chunk));
    };
    const auto rows = database.each_row(
        "SELECT chunk_id, kind, vec FROM local_chunks WHERE job_id = ?1 ORDER BY rowid", {video}, on_row);
    if (!rows) return fail(video_db_error(rows.error()));
    TRY(std::move(read));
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
             TRY(query_videos(database, "SELECT job_id, domain FROM local_videos ORDER BY rowid"))) {
            IndexedVideo video;
            TRY(read_row(row, video.id, video.domain));
            VideoVectorsPtr& vectors = known_[video.id];
            if (!vectors) vectors = TRY(read_vectors(database, video.id));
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

std::vector<NearChunk> rank_chunks(const std::vector<IndexedVideo>& videos, const Vector& question,
                                   const ChunkFilter& filter, size_t most) {
    std::vector<std::vector<RankedVector>> best(videos.size());
    parallel_for(videos.size(), [&](size_t at) {
        if (!lets_through(filter, videos[at])) return;
        const VideoVectors& vectors = *videos[at].vectors;
        const std::span<const float> numbers = vectors.numbers;
        std::vector<RankedVector> scores;
        scores.reserve(vectors.chunks.size());
        for (size_t i = 0; i < vectors.chunks.size(); ++i) {
            const VideoVectors::Chunk& chunk = vectors.chunks[i];
            if (filter.kind.empty() || filter.kind == chunk.kind)
                scores.push_back({i, dot_product(question, numbers.subspan(chunk.begin, chunk.size))});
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

}  // namespace

VideoAnswer<std::vector<LocalChunk>> find_near_chunks(Database& database, const Vector& question, size_t most,
                                                      const ChunkFilter& filter) {
    const std::vector<IndexedVideo> videos = TRY(chunk_index().read(database));
    std::vector<LocalChunk> found;
    for (const NearChunk& near : rank_chunks(videos, question, filter, most)) {
        // A build may just have removed it.
        for (LocalChunk& chunk : TRY(read_chunks(database, "WHERE c.job_id = ?1 AND c.chunk_id = ?2",
                                                 {*near.video, *near.chunk}))) {
            chunk.score = near.score;
            found.push_back(std::move(chunk));
        }
    }
    return found;
}

VideoAnswer<std::vector<LocalChunk>> list_video_chunks(Database& database, const std::string& video) {
    return read_chunks(database, "WHERE c.job_id = ?1 ORDER BY c.rowid", {video});
}

void forget_chunk_vectors(const std::string& video) {
    chunk_index().forget(video);
}

}  // namespace app
