// File types that the media library accepts, recognised by their extensions.
#pragma once

#include <filesystem>
#include <optional>
#include <string_view>

namespace app {

// Returns "video", "image" or "audio", or nothing for other files.
std::optional<std::string_view> media_kind(const std::filesystem::path& file);
std::string_view media_mime_type(const std::filesystem::path& file);

}  // namespace app
