// The folder in which films and all their files lie, and the safe way to what pages and agents name there.
//
// Folders are opened one below the other and no link is ever followed, so a folder that is swapped for a link
// meanwhile leads nowhere.
#pragma once

#include <filesystem>

#include "files/names.h"
#include "files/open_file.h"

namespace app {

// The path of a film's own file, which may not exist yet; makes the folder.
ToolResult<std::filesystem::path> project_file_path(const std::filesystem::path& projects,
                                                    std::string_view name);
// None when there is no such file.
ToolResult<std::optional<std::string>> read_project_file_text(const std::filesystem::path& path);

struct ProjectFolder {
    OpenFile handle;
    std::filesystem::path path;
};
// `folder` is relative, like assets/icons; empty for the folder of films itself.
ToolResult<ProjectFolder> resolve_project_folder(const std::filesystem::path& projects,
                                                 std::string_view folder);

// A file below that folder, as documents and tools name it: it must exist and be of the kind.
struct ProjectAsset {
    OpenFile handle;
    std::filesystem::path path;
};
ToolResult<ProjectAsset> open_project_asset(const std::filesystem::path& projects, std::string_view relative,
                                            AssetKind kind);
ToolResult<std::filesystem::path> resolve_project_asset_path(const std::filesystem::path& projects,
                                                             std::string_view relative, AssetKind kind);

// Only regular files with one name are opened; none when there is no such file. `folder` is where a relative
// path begins.
ToolResult<std::optional<OpenFile>> open_project_file_nofollow(const std::filesystem::path& path,
                                                               const OpenFile& folder = {});

// A folder for new files below that of films. Its last part is made where it is missing.
ToolResult<std::filesystem::path> stage_project_write_path(const std::filesystem::path& projects,
                                                           std::string_view folder);

// Unfinished files that an earlier run of the program left there when it was killed. Before anything writes.
void remove_left_over_files(const std::filesystem::path& projects);

}  // namespace app
