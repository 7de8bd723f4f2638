// Checks whether a file contains what its name says.
#pragma once

#include <filesystem>

#include "files/names.h"

namespace app {

inline constexpr std::string_view cut_off_film = "영상이 손상되었거나 끝까지 저장되지 않았습니다.";

// Returns the length of films and sounds in seconds, if it is known.
ToolResult<std::optional<double>> verify_asset_content(const std::filesystem::path& path, AssetKind kind);

// Functions that don't need ffmpeg.
std::optional<std::string_view> picture_reader(std::string_view head);
std::optional<double> probed_duration(std::string_view output);
bool has_probed_stream(std::string_view output, AssetKind kind);

}  // namespace app
