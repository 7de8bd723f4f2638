// Finds the folder for exports: the film's own, or one that the user has chosen.
#pragma once

#include <filesystem>
#include <optional>

#include "files/tool_error.h"

namespace app {

// The file that stores the user's choice.
ToolResult<std::filesystem::path> export_folder_setting_path();
// Returns nothing if the file doesn't contain an absolute path. Never fails.
std::optional<std::filesystem::path> read_export_folder_setting(const std::filesystem::path& file);
ToolResult<void> write_export_folder_setting(const std::filesystem::path& file,
                                             const std::optional<std::filesystem::path>& folder);

// A chosen folder must still exist, and its path must not contain links.
ToolResult<void> check_custom_export_folder(const std::filesystem::path& folder);
bool is_folder_writable(const std::filesystem::path& folder);

struct ExportFolder {
    std::filesystem::path path;
    bool custom = false;
};
// Doesn't check a chosen folder.
ToolResult<ExportFolder> current_export_folder(const std::filesystem::path& projects);

bool is_same_folder(const std::filesystem::path& a, const std::filesystem::path& b);

}  // namespace app
