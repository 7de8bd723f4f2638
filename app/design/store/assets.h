// Pictures, films and sounds of designs: each lies once in "assets", named by the hash of its bytes.
#pragma once

#include "design/store/asset_kind.h"
#include "design/store/folder.h"

namespace app {

constexpr uint64_t max_asset_bytes = uint64_t(1) << 30;
DesignError asset_too_large_error();

struct PutAsset {
    std::string hash, mime;
    std::optional<double> width, height;
    std::string path, file;  // the whole path, and the one below the folder of designs
    uint64_t size = 0;
    bool existed = false;
};
DesignResult<PutAsset> put_asset(const std::filesystem::path& root, std::string_view bytes);

DesignResult<std::string> find_asset_by_hash(const std::filesystem::path& root, const std::string& hash);

struct CollectedAssets {
    std::vector<std::string> removed;  // hashes, sorted
    uint64_t freed_bytes = 0, kept = 0;
};
// Removes what no design names any more, the trash included, nor `keep`. What is new stays: the design that
// names it may not be saved yet.
DesignResult<CollectedAssets> collect_assets(const std::filesystem::path& root,
                                             const std::vector<std::string>& keep, bool dry_run);

}  // namespace app
