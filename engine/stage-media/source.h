// How a media file is known again.
#pragma once

#include <cstdint>
#include <filesystem>

#include "stage-media/error.h"

namespace stage {

// One state of one file: a file that was changed or replaced has another identity. What was read from a file
// is kept by this, never by the path alone.
struct FileIdentity {
    std::filesystem::path path;  // absolute
    uint64_t size = 0;
    int64_t changed = 0;  // nanoseconds
    auto operator<=>(const FileIdentity&) const = default;
};

// The identity of a regular file; anything else is refused as missing.
MediaResult<FileIdentity> identify_file(const std::filesystem::path& path);

}  // namespace stage
