// Which files may be given to ffmpeg, and how one is known again.
#pragma once

#include <cstdint>
#include <filesystem>
#include <string_view>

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
// The same for a file that ffmpeg is to open. A playlist is refused: it would make ffmpeg read other files.
MediaResult<FileIdentity> check_media_file(const std::filesystem::path& path);

// Whether ffmpeg would take a file that begins so for a list of other files.
bool is_file_list(std::string_view beginning);
// The same by what ffmpeg says: the name between "Input #0, " and ", from".
bool is_file_list_format(std::string_view format);

}  // namespace stage
