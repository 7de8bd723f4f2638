// Identifies media files, so that changes are noticed.
#pragma once

#include <cstdint>
#include <filesystem>

#include "stage-media/error.h"

namespace stage {

// Identifies one state of a file: if the file is changed or replaced, its identity differs. Anything read
// from a file must be cached by this, never by the path alone.
struct FileIdentity {
    std::filesystem::path path;  // absolute
    uint64_t size = 0;
    int64_t changed = 0;  // nanoseconds
    auto operator<=>(const FileIdentity&) const = default;
};

// Returns the identity of a regular file. Anything else counts as missing.
MediaResult<FileIdentity> identify_file(const std::filesystem::path& path);

}  // namespace stage
