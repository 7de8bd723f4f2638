/*
 * Keeps the vectors and letter indexes of the built videos in memory for the whole process. Each
 * read compares the IDs in the database with those in memory, drops videos that are gone and loads
 * new ones. A changed video keeps its ID, so whoever writes it must call forget_indexed_video
 * after the commit, or searches go on with the old content. Callers get copies of the groups that
 * share the videos, so a search can continue without the lock during an update.
 */
#include "video_chat/index/indexed_videos.h"

#include <mutex>
#include <unordered_set>

#include "base/parallel.h"

namespace app {

using namespace stage;

namespace {

// Searching a group takes as long as searching a single video. With more videos, building the group's index
// would exceed the processor's cache.
constexpr size_t most_in_group = 16;

VideoAnswer<std::string> file_of(Database& database) {
    std::string file;
    const auto rows =
        TRY(query_videos(database, "SELECT file FROM pragma_database_list WHERE name = 'main'"));
    TRY(read_row(rows.front(), file));
    return file;
}

// Reads only the IDs, since SQLite finds them in an index without reading the rows.
VideoAnswer<std::unordered_set<std::string>> read_video_ids(Database& database) {
    std::unordered_set<std::string> ids;
    const auto on_row = [&](SqlRow& row) {
        if (auto* id = std::get_if<std::string>(&row[0])) ids.insert(std::move(*id));
    };
    const auto rows = database.each_row("SELECT job_id FROM local_videos", {}, on_row);
    if (!rows) return fail(video_db_error(rows.error()));
    return ids;
}

struct VideoRow {
    std::string id, domain, title;
};

// In the order in which they were learned.
VideoAnswer<std::vector<VideoRow>> read_video_rows(Database& database,
                                                   const std::unordered_set<std::string>& ids) {
    std::vector<VideoRow> videos;
    for (const SqlRow& row :
         TRY(query_videos(database, "SELECT job_id, domain, title FROM local_videos ORDER BY rowid"))) {
        VideoRow video;
        TRY(read_row(row, video.id, video.domain, video.title));
        if (ids.contains(video.id)) videos.push_back(std::move(video));
    }
    return videos;
}

// Appends the video's texts to `texts`, since their letter groups aren't known yet.
VideoAnswer<IndexedVideo> read_video(Database& database, VideoRow row, std::vector<std::string>& texts) {
    IndexedVideo video = {.id = std::move(row.id), .domain = std::move(row.domain)};
    VideoAnswer<void> read;
    const auto on_row = [&](SqlRow& columns) {
        IndexedVideo::Chunk chunk;
        std::string text;
        const auto* blob = std::get_if<SqlBlob>(&columns[3]);
        // The callback returns nothing, so a failure is kept in `read` until the query ends. Rows
        // after it add nothing, and the error is returned below.
        if (const auto known = read_row(columns, chunk.id, chunk.kind, text); !known) read = known;
        if (!blob) read = fail(wrong_column(3));
        if (!read) return;
        const Vector vector = vector_from_bytes(blob->bytes);
        // All vectors of a video lie in one array. Vectors of 2 and 3 numbers get `begin` 0 and 2,
        // and each chunk keeps its own size.
        chunk.begin = video.numbers.size();
        chunk.size = vector.size();
        video.numbers.insert(video.numbers.end(), vector.begin(), vector.end());
        video.chunks.push_back(std::move(chunk));
        texts.push_back(std::move(text));
    };
    const auto rows = database.each_row(
        "SELECT chunk_id, kind, text, vec FROM local_chunks WHERE job_id = ?1 ORDER BY rowid", {video.id},
        on_row);
    if (!rows) return fail(video_db_error(rows.error()));
    TRY(std::move(read));
    video.numbers.shrink_to_fit();
    return video;
}

VideoAnswer<VideoGroup> read_group(Database& database, std::span<VideoRow> rows,
                                   std::vector<TitledTexts>& texts) {
    VideoGroup group;
    size_t first_text = 0;
    for (VideoRow& row : rows) {
        TitledTexts& titled = texts.emplace_back(std::move(row.title));
        IndexedVideo video = TRY(read_video(database, std::move(row), titled.texts));
        // The position of the video's first text among those of the group, not counting titles. It
        // must follow the order of `texts`, because the scores by spelling are looked up with it.
        video.first_text = first_text;
        first_text += titled.texts.size();
        group.videos.push_back(std::make_shared<IndexedVideo>(std::move(video)));
    }
    return group;
}

class VideoIndex {
  public:
    VideoAnswer<std::vector<VideoGroup>> read(Database& database) {
        const std::lock_guard guard(lock_);
        if (std::string file = TRY(file_of(database)); file != file_) {
            groups_.clear();
            file_ = std::move(file);
        }
        std::unordered_set<std::string> added = TRY(read_video_ids(database));
        // erase returns 1 for a video that still exists and also crosses it off, so `added` ends
        // up with the IDs that aren't in memory. With v1 and v2 in memory and v2 and v3 stored, v1
        // is dropped, v2 stays and v3 is loaded.
        for (VideoGroup& group : groups_)  // removes videos that don't exist any more
            std::erase_if(group.videos, [&](const auto& video) { return !added.erase(video->id); });
        std::erase_if(groups_, [](const VideoGroup& group) { return group.videos.empty(); });
        if (!added.empty()) TRY(add(database, TRY(read_video_rows(database, added))));
        return groups_;
    }

    void forget(const std::string& id) {
        const std::lock_guard guard(lock_);
        // Only the video leaves the group. Its texts stay in the letter index, so `first_text`
        // remains right for the others. The next read removes a group that became empty.
        for (VideoGroup& group : groups_)
            std::erase_if(group.videos, [&](const auto& video) { return video->id == id; });
    }

  private:
    // Reads one group after another from the database, then builds the letter indexes in parallel.
    // 40 videos make groups of 16, 16 and 8. Older groups aren't filled up, since their letter
    // index was made for a fixed list of texts. `groups_` changes only at the end, so after a
    // failure the next read tries the same videos again.
    VideoAnswer<void> add(Database& database, std::vector<VideoRow> rows) {
        std::vector<VideoGroup> groups;
        std::vector<std::vector<TitledTexts>> texts;
        for (size_t at = 0; at < rows.size(); at += most_in_group) {
            const auto some = std::span(rows).subspan(at, std::min(most_in_group, rows.size() - at));
            groups.push_back(TRY(read_group(database, some, texts.emplace_back())));
        }
        parallel_for(groups.size(),
                     [&](size_t i) { groups[i].letters = std::make_shared<LetterIndex>(texts[i]); });
        std::ranges::move(groups, std::back_inserter(groups_));
        return {};
    }

    std::mutex lock_;
    std::string file_;  // tests open several databases
    std::vector<VideoGroup> groups_;
};

VideoIndex& video_index() {
    // Never destroyed, so a thread that is still searching when the program ends doesn't lose it.
    static VideoIndex& index = *new VideoIndex;
    return index;
}

}  // namespace

VideoAnswer<std::vector<VideoGroup>> read_indexed_videos(Database& database) {
    return video_index().read(database);
}

void forget_indexed_video(const std::string& video) {
    video_index().forget(video);
}

}  // namespace app
