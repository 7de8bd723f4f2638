// What lies in the folder of films.
#pragma once

#include <filesystem>

#include "files/names.h"

namespace app {

// Saved films, by name: {"files": [{"name", "size_bytes", "modified_ms"}], "total", "next_offset"}.
ToolResult<stage::JsonValue> list_project_files(const std::filesystem::path& projects, uint64_t offset,
                                                uint64_t limit);

struct ListedAsset {
    std::string name;
    std::optional<AssetKind> kind = {};  // none: a folder
    std::optional<uint64_t> size = {};   // bytes
    bool operator==(const ListedAsset&) const = default;
};
// What a film can use of a folder, and the folders in it, by name.
ToolResult<std::vector<ListedAsset>> list_project_assets(const std::filesystem::path& projects,
                                                         std::string_view folder);

}  // namespace app
