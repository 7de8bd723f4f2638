// Checks files that arrive together with edits that use them: their names and their contents.
#pragma once

#include <filesystem>
#include <string_view>

#include "files/names.h"

namespace app {

// Accepts assets/… and fonts/… with up to eight parts. Returns the kind for the extension.
ToolResult<AssetKind> check_batch_file_path(std::string_view path);

// Returns {"kind", "bytes"}, for pictures also "width" and "height", for fonts also "families". ffmpeg checks
// films and sounds later.
ToolResult<stage::JsonValue::Object> inspect_batch_asset(std::string_view path, AssetKind kind,
                                                         std::string_view bytes);

// Returns the folder for a file with that path, and creates it if necessary.
ToolResult<std::filesystem::path> ensure_batch_folder(const std::filesystem::path& projects,
                                                      std::string_view path);

}  // namespace app
