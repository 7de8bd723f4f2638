// Stores files that are made from media and take long to make, such as thumbnails. Their names contain the
// source's size and time of change, so that outdated files aren't used.
#pragma once

#include <filesystem>
#include <functional>
#include <memory>
#include <mutex>
#include <string>

#include "command/life.h"
#include "files/open_file.h"
#include "media/probe.h"

namespace app {

// Returns <data>/editor/cache, and creates it if necessary. The error is a text for users.
stage::Result<std::filesystem::path, std::string> editor_cache_dir();

// Removes unfinished files that an earlier run of the program left in the cache.
extern const FolderLife media_life;

// Returns the size and time of change, or "0" if the file doesn't exist.
std::string file_change_stamp(const std::filesystem::path& path);

// A source file, and the key under which files made from it are stored.
struct CacheJob {
    std::string key;
    std::filesystem::path source;
    std::string stamp;       // the source's change stamp when the job was made
    bool standalone = true;  // if false, it belongs to an item of the media library
};
CacheJob new_cache_job(std::string key, std::filesystem::path source);

// An item of the media library. It exists as long as its files may be requested.
class MediaJob {
  public:
    MediaJob(CacheJob cache, double duration) : cache(std::move(cache)), duration(duration) {}
    const CacheJob cache;
    const double duration;  // seconds
    // Returns ffmpeg's description of the file. The first call reads it from the cache or runs ffmpeg.
    const MediaProbe& probe() const;
    bool is_probed() const;
    // Returns the file that ffmpeg reads: the source, or a converted copy if ffmpeg can't read the source.
    const std::filesystem::path& film() const;

  private:
    void look() const;
    mutable std::once_flag once_;
    mutable MediaProbe probe_;
    mutable std::filesystem::path film_;
};
using MediaJobPtr = std::shared_ptr<const MediaJob>;

// Returns the existing job if its file hasn't changed.
MediaJobPtr register_media_job(const std::string& id, const std::filesystem::path& source, double duration);
MediaJobPtr lookup_media_cache_job(const std::string& id);
// Also removes all files made from the item. Files that are still being made won't be stored.
void forget_media_job(const std::string& id, const std::filesystem::path& folder);

// Returns the file `<key>-<stamp>.<kind>` from the folder. If it doesn't exist, calls `make` and stores the
// result unless the source has changed meanwhile. Simultaneous calls for the same file share one result.
// Errors and results without `keep` aren't stored.
using CachedBytes = stage::Result<std::string, std::string>;
struct MadeBytes {
    MadeBytes(std::string bytes, bool keep = true) : bytes(std::move(bytes)), keep(keep) {}
    std::string bytes;
    bool keep;
};
CachedBytes read_or_make(const CacheJob& job, const std::filesystem::path& folder, const std::string& kind,
                         const std::function<stage::Result<MadeBytes, std::string>()>& make);
std::filesystem::path cache_file(const CacheJob& job, const std::filesystem::path& folder,
                                 const std::string& kind);
// Stores a finished file under that name and removes older versions, unless the source has changed.
bool keep_cache_file(const CacheJob& job, TemporaryFile made, const std::filesystem::path& file);

// Removes the files of a key. If `keep` is given, removes only those with the same extension, and not `keep`
// itself.
void prune_cache_siblings(const std::filesystem::path& folder, const std::string& key,
                          const std::filesystem::path& keep = {});

}  // namespace app
