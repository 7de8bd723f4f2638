// The folder that contains all films and their files, and safe access to whatever pages and agents name
// there.
//
// Folders are opened one within the other and links are never followed, so replacing a folder with a link
// meanwhile has no effect.
#pragma once

#include <filesystem>

#include "files/names.h"
#include "files/open_file.h"

namespace app {

// Returns the path of a film's own file, which may not exist yet. Creates the folder.
ToolResult<std::filesystem::path> project_file_path(const std::filesystem::path& projects,
                                                    std::string_view name);
// Returns nothing if there is no such file.
ToolResult<std::optional<std::string>> read_project_file_text(const std::filesystem::path& path);

struct ProjectFolder {
    OpenFile handle;
    std::filesystem::path path;
};
// `folder` is relative, such as assets/icons, or empty for the folder of films itself.
ToolResult<ProjectFolder> resolve_project_folder(const std::filesystem::path& projects,
                                                 std::string_view folder);

// A file below that folder, as documents and tools name it. It must exist and be of this kind.
struct ProjectAsset {
    OpenFile handle;
    std::filesystem::path path;
};
ToolResult<ProjectAsset> open_project_asset(const std::filesystem::path& projects, std::string_view relative,
                                            AssetKind kind);
ToolResult<std::filesystem::path> resolve_project_asset_path(const std::filesystem::path& projects,
                                                             std::string_view relative, AssetKind kind);

// Opens only regular files without further hard links. Returns nothing if the file doesn't exist. Relative
// paths start at `folder`.
ToolResult<std::optional<OpenFile>> open_project_file_nofollow(const std::filesystem::path& path,
                                                               const OpenFile& folder = {});

// Returns a folder for new files below that of films. Creates its last part if necessary.
ToolResult<std::filesystem::path> stage_project_write_path(const std::filesystem::path& projects,
                                                           std::string_view folder);

// Removes unfinished files from a run of the program that was killed. Call it before anything writes.
void remove_left_over_files(const std::filesystem::path& projects);

}  // namespace app
