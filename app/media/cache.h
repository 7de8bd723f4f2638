// Files that are made from media and dear to make again, like thumbnails. Their names tell which state of the
// source they belong to.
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

// <data>/editor/cache, made where it is missing. The error is a text for users.
stage::Result<std::filesystem::path, std::string> editor_cache_dir();

// Removes what a program left there unfinished when it ended.
extern const FolderLife media_life;

// Size and time of change; "0" when there is no such file.
std::string file_change_stamp(const std::filesystem::path& path);

// One source, and the key of what is derived from it.
struct CacheJob {
    std::string key;
    std::filesystem::path source;
    std::string stamp;       // of the source when the job was made
    bool standalone = true;  // else it belongs to an item of the media library
};
CacheJob new_cache_job(std::string key, std::filesystem::path source);

// An item of the media library, for as long as its files may be asked for.
class MediaJob {
  public:
    MediaJob(CacheJob cache, double duration) : cache(std::move(cache)), duration(duration) {}
    const CacheJob cache;
    const double duration;  // seconds
    // Read once, by whoever needs it first: ffmpeg then looks at the file, unless it did so on another day.
    const MediaProbe& probe() const;
    bool is_probed() const;
    // What ffmpeg reads: the source, or what was made of one that it can't read.
    const std::filesystem::path& film() const;

  private:
    void look() const;
    mutable std::once_flag once_;
    mutable MediaProbe probe_;
    mutable std::filesystem::path film_;
};
using MediaJobPtr = std::shared_ptr<const MediaJob>;

// Keeps the known job while its file is the same.
MediaJobPtr register_media_job(const std::string& id, const std::filesystem::path& source, double duration);
MediaJobPtr lookup_media_cache_job(const std::string& id);
// With all that was made from the item. What is still being made isn't kept.
void forget_media_job(const std::string& id, const std::filesystem::path& folder);

// The file `<key>-<stamp>.<kind>` in the folder, else what `make` gives, which is stored there unless the
// source has changed meanwhile. Whoever asks for the same file at the same time gets the same answer.
// Failures aren't kept, nor is what says so.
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
// Stores a finished file under that name, in place of those of earlier states, unless the source has changed.
bool keep_cache_file(const CacheJob& job, TemporaryFile made, const std::filesystem::path& file);

// Removes the files of a key, but none of other kinds than `keep` has, nor that one. Without it all go.
void prune_cache_siblings(const std::filesystem::path& folder, const std::string& key,
                          const std::filesystem::path& keep = {});

}  // namespace app
