#include "media/library.h"

#include <algorithm>
#include <mutex>
#include <set>
#include <thread>

#include "base/message.h"
#include "command/page_requests.h"
#include "files/asset_use.h"
#include "files/open_file.h"
#include "media/derived.h"
#include "media/kinds.h"
#include "media/playing.h"
#include "media/server.h"
#include "media/stills.h"
#include "media/work_line.h"
#include "system/sql_row.h"
#include "system/tools.h"

namespace app {

using namespace stage;
namespace fs = std::filesystem;

// `open_media_table` runs these statements at each opening, so they must do nothing if the tables
// exist. A hidden item keeps its row in `editor_media` and can still be loaded by its id.
const std::string_view editor_media_tables =
    "CREATE TABLE IF NOT EXISTS editor_media ("
    "id TEXT PRIMARY KEY, project_id TEXT NOT NULL, kind TEXT NOT NULL, name TEXT NOT NULL, "
    "path TEXT NOT NULL, duration REAL NOT NULL, width INTEGER NOT NULL, height INTEGER NOT NULL, "
    "fps REAL NOT NULL, has_audio INTEGER NOT NULL, created_at INTEGER NOT NULL);"
    "CREATE INDEX IF NOT EXISTS editor_media_project ON editor_media(project_id);"
    "CREATE TABLE IF NOT EXISTS editor_media_hidden (id TEXT PRIMARY KEY);";

namespace {

// The order must match `read_columns` in `read_row` and the values ?1 to ?10 in `write_row`.
constexpr std::string_view columns =
    "id, project_id, kind, name, path, duration, width, height, fps, has_audio";

MediaAnswer<Database> open_media_table() {
    Database database = TRY(open_main_db());
    TRY(database.run(std::string(editor_media_tables)));
    return database;
}

// Returns nothing if a column has an unexpected type.
std::optional<EditorMediaEntry> read_row(const SqlRow& row) {
    EditorMediaEntry entry;
    const bool is_whole = read_columns(row, entry.id, entry.project_id, entry.kind, entry.name, entry.path,
                                       entry.duration, entry.width, entry.height, entry.fps, entry.has_audio);
    return is_whole ? std::optional(std::move(entry)) : std::nullopt;
}

// An item keeps its place in the list when its file is found elsewhere.
MediaAnswer<void> write_row(const EditorMediaEntry& entry) {
    Database database = TRY(open_media_table());
    // REPLACE deletes the old row, so the inner SELECT carries its `created_at` over. An item
    // created at 1000 and imported again at 5000 keeps 1000, while a new id finds no row and gets
    // 5000.
    TRY(database.query(
        fill("INSERT OR REPLACE INTO editor_media ({}, created_at) VALUES "
             "(?1,?2,?3,?4,?5,?6,?7,?8,?9,?10,"
             "COALESCE((SELECT created_at FROM editor_media WHERE id = ?1), ?11))",
             columns),
        {entry.id, entry.project_id, entry.kind, entry.name, entry.path, entry.duration, int64_t(entry.width),
         int64_t(entry.height), entry.fps, int64_t(entry.has_audio), int64_t(unix_time_ms())}));
    // Importing an item again also brings it back into its project's list.
    TRY(database.query("DELETE FROM editor_media_hidden WHERE id = ?1", {entry.id}));
    return {};
}

// Adds what the database doesn't store, and registers the item for the media server.
MediaAnswer<void> attach_editor_media_urls(EditorMediaEntry& entry) {
    const MediaServerHandle server = TRY(media_server_ensure());
    // Must come before the first use of `url`, which takes the stamp from this job.
    const MediaJobPtr job = register_media_job(entry.id, entry.path, entry.duration);
    // The signature covers the id but not the form, so all addresses of an item share it. The
    // stamp is part of the address, so a file with a new stamp gets new addresses.
    const auto url = [&](std::string_view form, uint16_t port) {
        return fill("http://127.0.0.1:{}/{}/{}/{}-{}", port,
                    media_url_signature(server.key, "editor", entry.id), form, entry.id, job->cache.stamp);
    };
    std::error_code error;
    // With `error` given, a path that can't be examined counts as missing instead of throwing.
    entry.missing = !fs::exists(entry.path, error);
    entry.url = url("efile", server.port);
    if (entry.kind != "audio")
        entry.strip_url = url(entry.kind == "video" ? "estrip" : "ethumb", server.port);
    const bool plays =
        entry.kind == "video" && job->is_probed() && (plays_by_itself(job->probe()) || find_stand_in(*job));
    if (plays) entry.play_url = url("eplay", server.playing_port);
    return {};
}

// Makes a stand-in if the web view can't play the film itself. Pages are told when the film can be played.
void prepare_playing(App& app, const EditorMediaEntry& entry) {
    static std::mutex lock;
    static auto& begun = *new std::set<std::string>;  // failed ones stay, so that each is tried once per run
    static WorkLine &looks = *new WorkLine(4), &stand_ins = *new WorkLine(1);  // one takes all processors
    const MediaJobPtr job = lookup_media_cache_job(entry.id);
    // An address in `play_url` means that the film can be played already. The job is null if the
    // item wasn't registered before.
    if (entry.kind != "video" || !entry.play_url.empty() || entry.missing || !job) return;
    // With the stamp in the name, a film that failed is tried again once its stamp is different.
    const std::string film = job->cache.key + "-" + job->cache.stamp;
    std::lock_guard guard(lock);
    // Listing a project calls this for each of its items, so a film that is already waiting or has
    // failed ends here.
    if (!begun.insert(film).second) return;
    const auto finish = [&app, job, film] {
        app.events.emit("editor-media://ready", json_text(job->cache.key));
        std::lock_guard guard(lock);
        begun.erase(film);
    };
    looks.add([job, finish] {
        if (plays_by_itself(job->probe())) return finish();
        stand_ins.add([job, finish] {
            if (make_stand_in(*job)) finish();
        });
    });
}

// ---- Import

// Returns what the file says about the item, or nothing if it can't be read.
MediaAnswer<std::optional<EditorMediaEntry>> measure(const CacheJob& cache, std::string_view kind) {
    // Held until the function returns, so it covers the probe and the longer measurement below.
    const RunLimiter::Place place = ffmpeg_probe_limiter().take();
    // Animated pictures are measured like films and become "video" below.
    const bool is_still = kind == "image" && !is_animation(cache.source);
    if (is_still) {
        // Still pictures are read without ffmpeg, so they can be imported even where it isn't
        // installed. Their duration stays 0.
        const auto size = read_still_size(cache.source);
        if (!size) return std::nullopt;
        return EditorMediaEntry{.kind = "image", .width = size->width, .height = size->height};
    }
    if (!find_ffmpeg()) return fail(std::string(no_ffmpeg_text));
    const MediaJob job(cache, 0);
    const MediaProbe& probe = job.probe();
    // Measures the film separately only if the probe's length isn't exact.
    const double duration = probe.is_length_exact ? probe.duration : measure_media_file(job.film()).seconds;
    if (duration <= 0 || !(probe.has_video || probe.has_audio)) return std::nullopt;
    // The contents can overrule the extension: a video file with nothing but sound becomes
    // "audio". A sound file stays "audio" even if the probe finds a picture in it.
    return EditorMediaEntry{.kind = kind == "audio" || !probe.has_video ? "audio" : "video",
                            .duration = duration,
                            .width = probe.width,
                            .height = probe.height,
                            .fps = probe.fps,
                            .has_audio = probe.has_audio};
}

// Makes what pages show of a new item before they ask for it, and then tells them.
void prepare_media(App& app, const MediaJobPtr& job, std::string_view kind, bool has_audio) {
    static WorkLine& line = *new WorkLine(16);
    line.add([&app, job, is_video = kind == "video", has_audio] {
        if (const auto folder = editor_cache_dir()) {
            // Both threads are joined at the end of this block, so the event below comes after the
            // outline and the strip. Their results are dropped, and the event is sent even if they
            // failed or there is no folder.
            std::jthread peaks, strip;
            if (has_audio) peaks = std::jthread([&] { (void)media_peaks_cached(*job, *folder); });
            if (is_video) strip = std::jthread([&] { (void)editor_filmstrip_cached(*job, *folder); });
        }
        app.events.emit("editor-media://ready", json_text(job->cache.key));
    });
}

}  // namespace

MediaAnswer<EditorMediaEntry> import_editor_media_file(App& app, const std::string& project_id,
                                                       const std::string& id, const std::string& name,
                                                       const fs::path& path) {
    const auto kind = media_kind(path);
    if (!kind) return fail(fill("지원하지 않는 파일이에요: {}", name));
    // Accepts only local files, as ffmpeg would also open addresses and lists of files.
    std::error_code error;
    const auto unreadable = fail(fill("읽을 수 없는 파일이에요: {}", name));
    if (!path.is_absolute() || !fs::is_regular_file(path, error)) return unreadable;
    const CacheJob cache = new_cache_job(id, path);
    auto entry = TRY(measure(cache, *kind));
    // No row has been written yet, so an older item with this id keeps its own.
    if (!entry) {
        if (const auto folder = editor_cache_dir()) prune_cache_siblings(*folder, id);
        if (*kind == "image" && is_too_large_picture(path))
            return fail(fill("{}: {}", name, too_large_picture));
        return unreadable;
    }
    // `measure` fills in only what the file tells, so the entry gets its identity here, before it
    // is stored.
    entry->id = id, entry->project_id = project_id, entry->name = name, entry->path = path;
    TRY(write_row(*entry));
    TRY(attach_editor_media_urls(*entry));
    if (const MediaJobPtr job = lookup_media_cache_job(id))
        prepare_media(app, job, entry->kind, entry->has_audio);
    prepare_playing(app, *entry);
    return *std::move(entry);
}

// ---- Reading and removing

MediaAnswer<EditorMediaEntry> load_editor_media(const std::string& id) {
    // Hidden items are found too, unlike in `list_editor_media`.
    Database database = TRY(open_media_table());
    const auto rows = TRY(database.query(fill("SELECT {} FROM editor_media WHERE id = ?1", columns), {id}));
    if (rows.empty()) return fail(std::string("미디어를 찾지 못했어요"));
    auto entry = read_row(rows[0]);
    if (!entry) return fail(std::string("미디어를 찾지 못했어요"));
    TRY(attach_editor_media_urls(*entry));
    return *std::move(entry);
}

MediaAnswer<std::vector<EditorMediaEntry>> list_editor_media(App& app, const std::string& project_id) {
    Database database = TRY(open_media_table());
    std::vector<EditorMediaEntry> entries;
    for (const SqlRow& row :
         TRY(database.query(fill("SELECT {} FROM editor_media WHERE project_id = ?1 AND id NOT IN "
                                 "(SELECT id FROM editor_media_hidden) ORDER BY created_at",
                                 columns),
                            {project_id}))) {
        // A row that can't be read is left out instead of failing the whole list.
        if (auto entry = read_row(row)) entries.push_back(*std::move(entry));
    }
    // A project made from a video job includes that job's video.
    const std::string own = "j" + project_id;
    // The video's id follows from the project's, as "jab12" for "ab12", so later calls find the
    // row instead of importing it again.
    if (is_video_job_id(project_id) &&
        std::ranges::find(entries, own, &EditorMediaEntry::id) == entries.end()) {
        const auto video = video_job_media_file(TRY(app_data_dir()) / "videos" / project_id);
        // A missing video or a failed import only leaves the video out. The empty error is never
        // shown.
        auto entry =
            video ? import_editor_media_file(app, project_id, own, "원본 영상", *video) : fail(std::string());
        if (entry) entries.insert(entries.begin(), *std::move(entry));
    }
    for (EditorMediaEntry& entry : entries) {
        TRY(attach_editor_media_urls(entry));
        prepare_playing(app, entry);
    }
    return entries;
}

MediaAnswer<std::vector<std::string>> find_editor_media(const fs::path& path) {
    // Compares the path as exact text, so another spelling of the same path isn't found. Hidden
    // items count as well.
    Database database = TRY(open_media_table());
    std::vector<std::string> ids;
    for (const SqlRow& row :
         TRY(database.query("SELECT id FROM editor_media WHERE path = ?1", {path.native()})))
        read_columns(row, ids.emplace_back());
    return ids;
}

MediaAnswer<bool> is_editor_media_file(const fs::path& path) {
    return !TRY(find_editor_media(path)).empty();
}

MediaAnswer<void> order_editor_media(std::span<const EditorMediaEntry> entries) {
    Database database = TRY(open_media_table());
    Transaction transaction = TRY(Transaction::begin(database));
    // Each entry gets a time one millisecond after the one before, such as 1000, 1001 and 1002, so
    // that `ORDER BY created_at` has no ties among them. `write_row` keeps these times later.
    int64_t time = int64_t(unix_time_ms());
    for (const EditorMediaEntry& entry : entries)
        TRY(database.query("UPDATE editor_media SET created_at = ?2 WHERE id = ?1", {entry.id, time++}));
    TRY(transaction.commit());
    return {};
}

MediaAnswer<void> remove_editor_media_items(std::span<const std::string> ids) {
    // Checks all ids before the first deletion, so one bad id leaves everything in place.
    if (!std::ranges::all_of(ids, is_store_id)) return fail(std::string("잘못된 미디어예요"));
    Database database = TRY(open_media_table());
    Transaction transaction = TRY(Transaction::begin(database));
    for (const std::string& id : ids) {
        TRY(database.query("DELETE FROM editor_media WHERE id = ?1", {id}));
        TRY(database.query("DELETE FROM editor_media_hidden WHERE id = ?1", {id}));
    }
    TRY(transaction.commit());
    const fs::path folder = TRY(editor_cache_dir());
    // Comes after the commit, so that a failure in the database doesn't leave items whose derived
    // files are gone.
    for (const std::string& id : ids) forget_media_job(id, folder);
    return {};
}

MediaAnswer<void> hide_editor_media_item(const std::string& id) {
    if (!is_store_id(id)) return fail(std::string("잘못된 미디어예요"));
    Database database = TRY(open_media_table());
    // Selecting from `editor_media` means that an unknown id adds nothing, and IGNORE lets an item
    // be hidden twice.
    TRY(database.query("INSERT OR IGNORE INTO editor_media_hidden SELECT id FROM editor_media WHERE id = ?1",
                       {id}));
    return {};
}

}  // namespace app
