// What the media library takes, by the ends of file names.
#pragma once

#include <filesystem>
#include <optional>
#include <string_view>

namespace app {

// "video", "image" or "audio"; none for any other file.
std::optional<std::string_view> media_kind(const std::filesystem::path& file);
std::string_view media_mime_type(const std::filesystem::path& file);

}  // namespace app
