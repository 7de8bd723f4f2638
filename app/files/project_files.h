// Names that pages and agents may choose, and the safe way to the files that they name.
#pragma once

#include <filesystem>

#include "files/tool_error.h"

namespace app {

// Where saved films lie: <data>/stage-projects.
std::filesystem::path stage_projects_dir();

// The path of a film's file; makes the folder. Refuses links and names that break the rule for film names.
ToolResult<std::filesystem::path> project_file_path(const std::filesystem::path& projects,
                                                    std::string_view name);
// None when there is no such file. Only regular files are read, and no link is followed.
ToolResult<std::optional<std::string>> read_project_file_text(const std::filesystem::path& path);

// A path below the film's folder, as documents, tools and exports may name one.
ToolResult<void> check_project_path(std::string_view path);

}  // namespace app
