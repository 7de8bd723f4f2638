// Files that come with the edits that use them: what they may be called, and what is in them.
#pragma once

#include <filesystem>
#include <string_view>

#include "files/names.h"

namespace app {

// assets/… or fonts/…, at most eight names deep; gives the kind by its extension.
ToolResult<AssetKind> check_batch_file_path(std::string_view path);

// {"kind", "bytes"}, of pictures also "width" and "height", of fonts their "families". Films and sounds are
// looked into later, by ffmpeg.
ToolResult<stage::JsonValue::Object> inspect_batch_asset(std::string_view path, AssetKind kind,
                                                         std::string_view bytes);

// The folder for a file of that path, made where it is missing.
ToolResult<std::filesystem::path> ensure_batch_folder(const std::filesystem::path& projects,
                                                      std::string_view path);

}  // namespace app
