// Where exports go: to the film's own folder for them, or to one that the user chose.
#pragma once

#include <filesystem>
#include <optional>

#include "files/tool_error.h"

namespace app {

// The file that remembers the choice.
ToolResult<std::filesystem::path> export_folder_setting_path();
// None for anything but an absolute path. Never fails.
std::optional<std::filesystem::path> read_export_folder_setting(const std::filesystem::path& file);
ToolResult<void> write_export_folder_setting(const std::filesystem::path& file,
                                             const std::optional<std::filesystem::path>& folder);

// A chosen folder must still be there, and reached without links.
ToolResult<void> check_custom_export_folder(const std::filesystem::path& folder);
bool is_folder_writable(const std::filesystem::path& folder);

struct ExportFolder {
    std::filesystem::path path;
    bool custom = false;
};
// The chosen one isn't checked.
ToolResult<ExportFolder> current_export_folder(const std::filesystem::path& projects);

bool is_same_folder(const std::filesystem::path& a, const std::filesystem::path& b);

}  // namespace app
