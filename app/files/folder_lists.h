// Lists the contents of the folder with films.
#pragma once

#include <filesystem>

#include "files/names.h"

namespace app {

// Returns saved films sorted by name: {"files": [{"name", "size_bytes", "modified_ms"}], "total",
// "next_offset"}.
ToolResult<stage::JsonValue> list_project_files(const std::filesystem::path& projects, uint64_t offset,
                                                uint64_t limit);

struct ListedAsset {
    std::string name;
    std::optional<AssetKind> kind = {};  // unset for a folder
    std::optional<uint64_t> size = {};   // bytes
    bool operator==(const ListedAsset&) const = default;
};
// Returns the subfolders and the files that a film can use, sorted by name.
ToolResult<std::vector<ListedAsset>> list_project_assets(const std::filesystem::path& projects,
                                                         std::string_view folder);

}  // namespace app
