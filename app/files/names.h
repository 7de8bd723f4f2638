// Checks the names of a film's files, without looking at the disk.
#pragma once

#include <optional>

#include "files/file_kinds.h"
#include "files/tool_error.h"

namespace app {

// Checks a single file or folder name for documents, tools and exports.
ToolResult<void> check_project_relative_path(std::string_view name);
// Checks the name of a film's own file, such as intro.stage.json.
ToolResult<void> stage_project_name_check(std::string_view name);
inline constexpr std::string_view project_file_ending = ".stage.json";

// Returns the kind of a file that a film made of layers can use, by its extension.
std::optional<AssetKind> asset_kind_for_extension(std::string_view name);

// The errors for all refused names and places: the first for a film's assets, the second for its own file.
ToolError unsafe_folder_error();
ToolError unsafe_file_error();

}  // namespace app
