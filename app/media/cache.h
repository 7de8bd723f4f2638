// Files that are made from media and dear to make again, like thumbnails. Their names tell which state of the
// source they belong to.
#pragma once

#include <filesystem>
#include <functional>
#include <string>

#include "base/result.h"

namespace app {

// <data>/editor/cache, made where it is missing. The error is a text for users.
stage::Result<std::filesystem::path, std::string> editor_cache_dir();

// Size and time of change; "0" when there is no such file.
std::string file_change_stamp(const std::filesystem::path& path);

// One source, and the key of what is derived from it.
struct CacheJob {
    std::string key;
    std::filesystem::path source;
    std::string stamp;  // of the source when the job was made
};
CacheJob new_cache_job(std::string key, std::filesystem::path source);

// The file `<key>-<stamp>.<kind>` in the folder, else what `make` gives, which is stored there unless the
// source has changed meanwhile. Whoever asks for the same file at the same time gets the same answer.
// Failures aren't kept.
using CachedBytes = stage::Result<std::string, std::string>;
CachedBytes read_or_make(const CacheJob& job, const std::filesystem::path& folder, const std::string& kind,
                         const std::function<CachedBytes()>& make);

// Removes the files of a key, but none of other kinds than `keep` has, nor that one. Without it all go.
void prune_cache_siblings(const std::filesystem::path& folder, const std::string& key,
                          const std::filesystem::path& keep = {});

}  // namespace app
