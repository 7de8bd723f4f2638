/*
 * Stores files derived from a source under names that contain its key and change stamp, so a
 * changed source leads to new names. read_or_make returns stored bytes or has them made, with one
 * maker for each file at a time. Storing goes through keep_cache_file, which checks under
 * commit_lock that the source and the library item are still current, and then removes outdated
 * siblings. MediaJob builds on this to unpack animations and to keep what ffmpeg says about a
 * film.
 */
#include "media/cache.h"

#include <sys/stat.h>

#include <future>
#include <map>
#include <mutex>

#include "base/files.h"
#include "files/film_file.h"
#include "files/tool_error.h"
#include "stage-media/still/animation.h"
#include "system/tools.h"
#include "system/workers.h"

namespace app {

using namespace stage;
namespace fs = std::filesystem;

Result<fs::path, std::string> editor_cache_dir() {
    const fs::path folder = TRY(app_data_dir()) / "editor" / "cache";
    std::error_code error;
    fs::create_directories(folder, error);
    if (error) return fail(io_error_text(error));
    return folder;
}

namespace {

// Partial files written after `start` are kept, since they may belong to work in progress. The
// time is taken before the worker begins, so files made in the meantime count as new.
void remove_unfinished_files(fs::file_time_type start) {
    const auto folder = editor_cache_dir();
    if (!folder) return;
    std::error_code error, ignored;
    for (fs::recursive_directory_iterator at(*folder, error), end; !error && at != end; at.increment(error)) {
        const bool is_old = at->path().extension() == ".part" && at->last_write_time(ignored) < start;
        if (is_old) fs::remove(at->path(), ignored);
    }
}

Result<void, std::string> start_media(App&) {
    // Uses a worker, so that nothing waits for the disk.
    run_on_worker([start = fs::file_time_type::clock::now()] { remove_unfinished_files(start); });
    return {};
}

}  // namespace

const FolderLife media_life = {.start = start_media};

// Joins the size and the time of change in milliseconds: 2048 bytes changed at 1.5 s give
// "20481500". A source that can't be examined has the stamp "0".
std::string file_change_stamp(const fs::path& path) {
    struct stat info;
    if (::stat(path.c_str(), &info) != 0) return "0";
    const int64_t changed = info.st_mtim.tv_sec * 1000 + info.st_mtim.tv_nsec / 1'000'000;
    return std::to_string(info.st_size) + std::to_string(std::max<int64_t>(changed, 0));
}

CacheJob new_cache_job(std::string key, fs::path source) {
    // Taken before the work starts, so that a later comparison shows whether the source changed
    // meanwhile.
    std::string stamp = file_change_stamp(source);
    return {std::move(key), std::move(source), std::move(stamp)};
}

void prune_cache_siblings(const fs::path& folder, const std::string& key, const fs::path& keep) {
    std::error_code error;
    for (fs::directory_iterator at(folder, error), end; !error && at != end; at.increment(error)) {
        const std::string name = at->path().filename();
        // The character after the key must match too, so that key "a1" doesn't remove the files of
        // "a12".
        const bool is_sibling = name.size() > key.size() && name.starts_with(key) &&
                                (name[key.size()] == '-' || name[key.size()] == '.');
        // With a file to keep, siblings of other kinds stay, and those with the same extension are
        // removed. With an empty path, all siblings go.
        const bool is_kept =
            !keep.empty() && (at->path() == keep || at->path().extension() != keep.extension());
        std::error_code ignored;
        if (is_sibling && !is_kept) fs::remove(at->path(), ignored);
    }
}

// ---- Items of the library

namespace {

std::mutex commit_lock;  // also guards media_jobs, so that files of removed items aren't stored
std::map<std::string, MediaJobPtr> media_jobs;

}  // namespace

constexpr const char *description_kind = "about", *animation_kind = "apng";

// Finds the file that ffmpeg reads and its description. Both are stored in the cache.
void MediaJob::look() const {
    // Stays the source if unpacking fails or there is no cache folder.
    film_ = cache.source;
    const auto folder = editor_cache_dir();
    if (folder && is_webp_animation(film_)) {
        const fs::path unpacked = cache_file(cache, *folder, animation_kind);
        (void)read_or_make(cache, *folder, animation_kind, [&]() -> Result<MadeBytes, std::string> {
            auto bytes = unpack_webp_animation(film_);
            if (!bytes) return fail(fmt_media_error(bytes.error()));
            return MadeBytes(*std::move(bytes));
        });
        // The result above is ignored because ffmpeg needs a file: bytes that were made but
        // couldn't be stored are of no use here.
        if (is_there(unpacked)) film_ = unpacked;
    }
    const auto describe = [&]() -> Result<MadeBytes, std::string> {
        std::string text = TRY(describe_media_file(film_));
        // ffmpeg prints this when it could open the file. Other text is still parsed but not
        // stored, so a later job tries again.
        const bool is_read = text.contains("Input #0");
        return MadeBytes(std::move(text), is_read);
    };
    const auto text =
        folder ? read_or_make(cache, *folder, description_kind, describe) : describe_media_file(film_);
    probe_ = text ? parse_ffmpeg_probe_output(*text) : MediaProbe();
    if (probe_.matrix.empty()) probe_.matrix = "bt709";
    const FilmFile file = read_film_file(film_);
    probe_.is_in_pieces = file.is_in_pieces;
    probe_.is_mirrored = file.is_mirrored;
    // Can only withdraw exactness, not grant it.
    probe_.is_length_exact &= !file.is_cut_off;
}

const MediaProbe& MediaJob::probe() const {
    // The first call of probe or film does the work, and simultaneous callers wait for it.
    // Afterwards both values stay unchanged, so references to them remain valid as long as the
    // job.
    std::call_once(once_, [this] { look(); });
    return probe_;
}

const fs::path& MediaJob::film() const {
    std::call_once(once_, [this] { look(); });
    return film_;
}

bool MediaJob::is_probed() const {
    // Looks for the stored description without starting the work, so it returns quickly even for a
    // new item.
    const auto folder = editor_cache_dir();
    return folder && is_there(cache_file(cache, *folder, description_kind));
}

MediaJobPtr register_media_job(const std::string& id, const fs::path& source, double duration) {
    CacheJob cache = new_cache_job(id, source);
    // Makes is_current demand that the item is still registered with the same stamp.
    cache.standalone = false;
    std::lock_guard guard(commit_lock);
    MediaJobPtr& job = media_jobs[id];
    const bool is_same =
        job && job->cache.source == source && job->cache.stamp == cache.stamp && job->duration == duration;
    // An unchanged item keeps its job and thus its finished probe. If it was replaced, holders of
    // the old pointer can go on using it, but its files are no longer stored once the stamp
    // differs.
    if (!is_same) job = std::make_shared<MediaJob>(std::move(cache), duration);
    return job;
}

MediaJobPtr lookup_media_cache_job(const std::string& id) {
    std::lock_guard guard(commit_lock);
    const auto at = media_jobs.find(id);
    return at == media_jobs.end() ? nullptr : at->second;
}

void forget_media_job(const std::string& id, const fs::path& folder) {
    std::lock_guard guard(commit_lock);
    // Erasing and pruning share one lock with storing, so work that finishes later finds no item
    // and can't bring the files back.
    media_jobs.erase(id);
    prune_cache_siblings(folder, id);
}

// ---- Files

namespace {

bool is_current(const CacheJob& job) {
    // The caller must hold commit_lock, because media_jobs is read below.
    if (file_change_stamp(job.source) != job.stamp) return false;
    const auto at = media_jobs.find(job.key);
    return job.standalone || (at != media_jobs.end() && at->second->cache.stamp == job.stamp);
}

// Ignores errors: the file is then made again next time.
void commit_cache_file(const CacheJob& job, const fs::path& file, const std::string& bytes) {
    // The bytes are written beside the target and moved there when complete, so readers don't find
    // half a file. The ending .part lets remove_unfinished_files find what a crash leaves behind.
    auto temporary = TemporaryFile::create(file.parent_path(), file.stem().native() + ".", ".part");
    if (temporary && temporary->write(bytes)) keep_cache_file(job, *std::move(temporary), file);
}

std::mutex running_lock;
// Holds the files that are being made now; entries are removed when the work ends.
std::map<fs::path, std::shared_future<CachedBytes>> running;

CachedBytes read_or_make_alone(const CacheJob& job, const fs::path& file,
                               const std::function<Result<MadeBytes, std::string>()>& make) {
    if (auto stored = read_file(file)) return *std::move(stored);
    MadeBytes made = TRY(make());
    // If the source changed during the work, the bytes are returned but not stored under the old
    // stamp.
    if (made.keep && file_change_stamp(job.source) == job.stamp) commit_cache_file(job, file, made.bytes);
    return std::move(made.bytes);
}

}  // namespace

bool keep_cache_file(const CacheJob& job, TemporaryFile made, const fs::path& file) {
    std::lock_guard guard(commit_lock);
    // Checked under the lock that also covers the move, so the item can't be forgotten in between.
    if (!is_current(job) || !made.move_to(file, true)) return false;
    prune_cache_siblings(file.parent_path(), job.key, file);
    return true;
}

fs::path cache_file(const CacheJob& job, const fs::path& folder, const std::string& kind) {
    // For example "a1-20481500.about".
    return folder / (job.key + "-" + job.stamp + "." + kind);
}

CachedBytes read_or_make(const CacheJob& job, const fs::path& folder, const std::string& kind,
                         const std::function<Result<MadeBytes, std::string>()>& make) {
    const fs::path file = cache_file(job, folder, kind);
    std::promise<CachedBytes> promise;
    std::shared_future<CachedBytes> others;
    {
        std::lock_guard guard(running_lock);
        const auto [at, is_first] = running.try_emplace(file);
        if (is_first) {
            // Set while running_lock is still held, so another request can't copy the empty future
            // that try_emplace inserted.
            at->second = promise.get_future();
        } else {
            others = at->second;
        }
    }
    // Later requests share the result of the first, including its error, and their own `make`
    // isn't called.
    if (others.valid()) return others.get();
    CachedBytes bytes;
    try {
        bytes = read_or_make_alone(job, file, make);
    } catch (const std::exception& error) {  // without this, later requests for the file would wait for ever
        bytes = fail(std::string(error.what()));
    }
    // Set before the entry is removed, so a request that arrives in between gets the finished
    // result. Errors aren't remembered after that, and the next request tries again.
    promise.set_value(bytes);
    std::lock_guard guard(running_lock);
    running.erase(file);
    return bytes;
}

}  // namespace app
