// Reads the pages from the folder into which they were built, or from the one that STAGE_PAGES names.
#include <algorithm>
#include <cstdlib>
#include <filesystem>

#include "base/files.h"
#include "platform/asset_store.h"
#include "platform/assets.h"

namespace app {

namespace fs = std::filesystem;

namespace {
// Read once, when the program starts. It must be in normal form without a slash at its end, since
// find_stored_asset compares it as text with normalized paths.
const fs::path folder = [] {
    const char* chosen = std::getenv("STAGE_PAGES");
    return chosen ? chosen : STAGE_PAGES;
}();
}

fs::path stored_asset_folder() {
    return folder;
}

std::shared_ptr<const std::string> find_stored_asset(const std::string& key) {
    // Resolving ".." first lets the comparison below reject a key such as "/../x". The slash at
    // the end of the prefix also keeps out neighbours such as "build2" beside "build".
    const fs::path path = (folder / key.substr(1)).lexically_normal();
    std::error_code error;
    if (!path.string().starts_with(folder.string() + "/") || !fs::is_regular_file(path, error))
        return nullptr;
    auto bytes = stage::read_file(path);
    return bytes ? std::make_shared<const std::string>(std::move(*bytes)) : nullptr;
}

std::vector<std::string> stored_script_hashes() {
    std::vector<std::string> hashes;
    std::error_code error;
    // An error ends the walk with the hashes found so far, so a missing folder gives none.
    for (fs::recursive_directory_iterator at(folder, error), end; !error && at != end; at.increment(error)) {
        if (at->path().extension() != ".js") continue;
        if (const auto text = stage::read_file(at->path())) hashes.push_back(script_hash(*text));
    }
    std::ranges::sort(hashes);
    return hashes;
}

}  // namespace app
