// The pictures, films and sounds of designs. Each is stored once in "assets", named after the hash of its
// bytes.
#pragma once

#include "design/store/asset_kind.h"
#include "design/store/folder.h"

namespace app {

constexpr uint64_t max_asset_bytes = uint64_t(1) << 30;
DesignError asset_too_large_error();

struct PutAsset {
    std::string hash, mime;
    std::optional<double> width, height;
    std::string path, file;  // the full path, and the path within the folder of designs
    uint64_t size = 0;
    bool existed = false;
};
DesignResult<PutAsset> put_asset(const std::filesystem::path& root, std::string_view bytes);

DesignResult<std::string> find_asset_by_hash(const std::filesystem::path& root, const std::string& hash);

// Returns the asset, or a version of it if the web view would show the file itself wrongly.
std::string shown_asset(const std::string& hash, std::string asset);

struct CollectedAssets {
    std::vector<std::string> removed;  // hashes, sorted
    uint64_t freed_bytes = 0, kept = 0;
};
// Removes assets that are neither used by a design, including those in the trash, nor listed in `keep`. New
// assets are kept, since the design that uses them may not be saved yet.
DesignResult<CollectedAssets> collect_assets(const std::filesystem::path& root,
                                             const std::vector<std::string>& keep, bool dry_run);

}  // namespace app
