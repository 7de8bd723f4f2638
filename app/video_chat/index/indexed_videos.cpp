#include "video_chat/index/indexed_videos.h"

#include <mutex>
#include <unordered_map>

#include "base/parallel.h"

namespace app {

using namespace stage;

namespace {

// Read, but its letters aren't known yet.
struct NewVideo {
    std::string title;
    std::vector<std::string> texts = {};
    std::shared_ptr<IndexedTexts> indexed = std::make_shared<IndexedTexts>();
};

VideoAnswer<void> read_texts(Database& database, const std::string& id, NewVideo& video) {
    IndexedTexts& indexed = *video.indexed;
    VideoAnswer<void> read;
    const auto on_row = [&](SqlRow& row) {
        IndexedTexts::Chunk chunk;
        chunk.begin = indexed.numbers.size();
        std::string& text = video.texts.emplace_back();
        const auto* blob = std::get_if<SqlBlob>(&row[3]);
        if (const auto columns = read_row(row, chunk.id, chunk.kind, text); !columns) read = columns;
        if (!blob) read = fail(wrong_column(3));
        if (!read) return;
        const Vector vector = vector_from_bytes(blob->bytes);
        chunk.size = vector.size();
        indexed.numbers.insert(indexed.numbers.end(), vector.begin(), vector.end());
        indexed.chunks.push_back(std::move(chunk));
    };
    const auto rows = database.each_row(
        "SELECT chunk_id, kind, text, vec FROM local_chunks WHERE job_id = ?1 ORDER BY rowid", {id}, on_row);
    if (!rows) return fail(video_db_error(rows.error()));
    indexed.numbers.shrink_to_fit();
    return read;
}

class VideoIndex {
  public:
    VideoAnswer<std::vector<IndexedVideo>> read(Database& database) {
        const std::lock_guard guard(lock_);
        const auto files =
            TRY(query_videos(database, "SELECT file FROM pragma_database_list WHERE name = 'main'"));
        std::string file;
        TRY(read_row(files.front(), file));
        if (file != std::exchange(file_, file)) known_.clear();
        std::vector<IndexedVideo> videos;
        std::vector<NewVideo> added;
        for (const SqlRow& row :
             TRY(query_videos(database, "SELECT job_id, domain, title FROM local_videos ORDER BY rowid"))) {
            IndexedVideo& video = videos.emplace_back();
            std::string title;
            TRY(read_row(row, video.id, video.domain, title));
            const auto known = known_.find(video.id);
            if (known != known_.end()) {
                video.texts = known->second;
            } else {
                TRY(read_texts(database, video.id, added.emplace_back(std::move(title))));
                video.texts = added.back().indexed;
            }
        }
        parallel_for(added.size(), [&](size_t i) {
            added[i].indexed->letters = LetterIndex(added[i].title, added[i].texts);
        });
        known_.clear();  // without the videos that are gone
        for (const IndexedVideo& video : videos) known_.emplace(video.id, video.texts);
        return videos;
    }

    void forget(const std::string& video) {
        const std::lock_guard guard(lock_);
        known_.erase(video);
    }

  private:
    std::mutex lock_;
    std::string file_;  // tests open several
    std::unordered_map<std::string, std::shared_ptr<const IndexedTexts>> known_;
};

VideoIndex& video_index() {
    static VideoIndex& index = *new VideoIndex;
    return index;
}

}  // namespace

VideoAnswer<std::vector<IndexedVideo>> read_indexed_videos(Database& database) {
    return video_index().read(database);
}

void forget_indexed_video(const std::string& video) {
    video_index().forget(video);
}

}  // namespace app
