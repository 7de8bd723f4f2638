// The names that files of a film may have. Nothing here looks at the disk.
#pragma once

#include <array>
#include <optional>

#include "files/tool_error.h"

namespace app {

// One file or folder name, as documents, tools and exports may use it.
ToolResult<void> check_project_relative_path(std::string_view name);
// The name of a film's own file, like intro.stage.json.
ToolResult<void> stage_project_name_check(std::string_view name);
inline constexpr std::string_view project_file_ending = ".stage.json";

enum class AssetKind : uint8_t { Font, Image, Video, Audio };
inline constexpr std::array<std::string_view, 4> asset_kind_names = {"font", "image", "video", "audio"};
// By the text after the last dot.
std::optional<AssetKind> asset_kind_for_extension(std::string_view name);

// What all refused names and places get: the first for parts of a film, the second for its own file.
ToolError unsafe_folder_error();
ToolError unsafe_file_error();

}  // namespace app
