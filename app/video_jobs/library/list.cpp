/*
 * Builds the library's list from the database after bringing that up to date. list_video_jobs
 * first imports unknown folders, then runs recover_video_jobs and mark_interrupted_work, and
 * queries the list only after these, so that it shows what they changed. Pictures and channel keys
 * are filled in last, in parallel. An import needs the job's place in the queue, which add.cpp
 * holds while it creates a job, so a folder in the making isn't mistaken for a copied one.
 */
#include "video_jobs/library/list.h"

#include <unordered_set>

#include "base/json/file.h"
#include "base/json/member.h"
#include "base/message.h"
#include "base/parallel.h"
#include "base/text/unicode.h"
#include "media/derived.h"
#include "system/tools.h"
#include "video_jobs/run/requests.h"
#include "video_store/channels/addresses.h"
#include "video_store/channels/channel_marker.h"
#include "video_store/job_rows.h"
#include "video_store/jobs.h"
#include "video_tools/split.h"

namespace app {

using namespace stage;
namespace fs = std::filesystem;

namespace {

// ---- Folders that were copied here

VideoAnswer<void> import_result(Database& database, const NewVideoJob& job, JsonValue result) {
    // A copied folder contains the ID of the original job, which it must not replace.
    auto& members = *result.get<JsonValue::Object>();
    members["id"] = job.id;
    // The stored paths may still point to where the folder came from, so they are replaced by the
    // present ones.
    members["dir"] = job.dir;
    members["frames_dir"] = job.dir + "/frames";
    members["created_at"] = job.created_at;
    TRY(store_video_result(database, result));
    return finish_video_job(database, job.id, {}, job.created_at);
}

// A folder without a readable meta.json isn't treated as a job. It gets no row and is looked at
// again with the next list.
VideoAnswer<void> import_folder(Database& database, const std::string& id, const fs::path& folder) {
    const auto meta = read_json_file_value(folder / "meta.json");
    if (!meta) return {};
    // The ID is the folder's name, not the one in meta.json. A negative creation time becomes 0.
    const NewVideoJob job{.id = id,
                          .source = std::string(text_at(*meta, {"source"})),
                          .dir = folder.native(),
                          .created_at = std::max<int64_t>(whole_at(*meta, {"created_at"}), 0),
                          .domain = "fashion"};
    TRY(insert_video_job_row(database, job));
    if (const auto* title = json_at<std::string>(*meta, {"title"}))
        TRY(set_video_job_title(database, id, *title));
    auto result = read_json_file_value(folder / "result.json");
    // Only an object will do, because import_result uses its members without checking.
    if (result && result->get<JsonValue::Object>()) {
        const auto imported = import_result(database, job, *std::move(result));
        // If a folder can't be imported, it becomes a failed job, and the others are still shown.
        return imported ? imported : finish_video_job(database, id, imported.error(), job.created_at);
    }
    // Without a usable result the job is stored as failed, with the error from status.json if
    // there is one, so that it doesn't look as if it were still waiting.
    const auto status = read_json_file_value(folder / "status.json");
    const std::string error(status ? text_at(*status, {"error"}, "결과가 없어요") : "결과가 없어요");
    return finish_video_job(database, id, error, job.created_at);
}

VideoAnswer<void> import_folders(App& app, Database& database, const fs::path& videos) {
    // Read once, so that known folders cost neither a place in the queue nor a query of their own.
    std::unordered_set<std::string> known;
    for (const SqlRow& row : TRY(query_videos(database, "SELECT id FROM video_jobs"))) {
        std::string id;
        TRY(read_row(row, id));
        known.insert(std::move(id));
    }
    std::error_code error;
    // An error, such as a missing "videos" folder, ends the walk quietly, and the list is still
    // returned.
    for (fs::directory_iterator folder(videos, error), end; !error && folder != end;
         folder.increment(error)) {
        const std::string id = to_utf8(folder->path().filename().native());
        if (known.contains(id)) continue;
        // not available for a job that is just being created
        const auto place = video_queue(app).try_take(id);
        if (!place) continue;
        // Asked again now that the place is held: a job created after the IDs were read has its
        // row by the time its place is free.
        const auto rows = TRY(query_videos(database, "SELECT 1 FROM video_jobs WHERE id = ?1", {id}));
        if (rows.empty()) TRY(import_folder(database, id, folder->path()));
    }
    return {};
}

// ---- Pictures

std::string thumbnail(const VideoJobEntry& entry, const fs::path& videos) {
    // YouTube videos use the site's own picture, so nothing on disk is needed for them.
    if (const auto video = parse_youtube_video_id(entry.source))
        return fill("https://i.ytimg.com/vi/{}/mqdefault.jpg", *video);
    const fs::path folder = videos / entry.id, frame = frame_file_path(folder / "frames", 0);
    std::error_code error;
    return fs::is_regular_file(frame, error) ? job_thumbnail_path(folder, frame).native() : "";
}

}  // namespace

// Reuses thumb.png while it is at least as new as the still. If the still was written at 10:05 and
// the thumbnail at 10:00, it is made again. If the still's time can't be read, an existing
// thumbnail is kept.
fs::path job_thumbnail_path(const fs::path& folder, const fs::path& frame) {
    const fs::path file = folder / "thumb.png";
    std::error_code error, frame_error;
    const auto made = fs::last_write_time(file, error), taken = fs::last_write_time(frame, frame_error);
    if (!error && (frame_error || made >= taken)) return file;
    const auto picture = make_image_thumbnail_png(frame, 320);
    // If the picture can't be made or written, the full-sized still serves instead.
    return picture && write_file(file, *picture) ? file : frame;
}

VideoAnswer<std::vector<VideoJobEntry>> list_video_jobs(App& app) {
    Database database = TRY(open_main_db());
    const fs::path videos = TRY(app_data_dir()) / "videos";
    TRY(import_folders(app, database, videos));
    TRY(recover_video_jobs(app, database));
    TRY(mark_interrupted_work(app, database));
    std::vector<VideoJobEntry> entries = TRY(query_video_job_list(database));
    // Each call writes only to its own entry, so no lock is needed.
    parallel_for(entries.size(), [&](size_t i) {
        entries[i].thumb = thumbnail(entries[i], videos);
        entries[i].channel_key = channel_marker(entries[i].channel);
    });
    return entries;
}

}  // namespace app
