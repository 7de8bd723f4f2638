// The pages' files: HTML, scripts, fonts and pictures. Any part of the program may read them.
#pragma once

#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

namespace app {

struct FrontendAsset {
    std::string key;  // "/index.html"
    std::shared_ptr<const std::string> bytes;
    bool is_page() const { return key.ends_with(".html"); }
};

// Returns the file with exactly this key.
std::optional<FrontendAsset> asset_get(const std::string& key);
// Returns the file for an address's path, which is still percent-encoded. If there is none, returns the index
// page, whose router handles the path.
std::optional<FrontendAsset> get_frontend_asset(std::string_view path);

// Returns hashes of all scripts, and of the inline ones in this page, as sources for a policy: 'sha256-…'.
std::vector<std::string> asset_csp_hashes(const FrontendAsset& page);

std::string percent_decoded(std::string_view text);
// Returns the media type for the extension of a key or path.
std::string_view asset_type(std::string_view key);

// Hashes the scripts within a page.
std::vector<std::string> inline_script_hashes(std::string_view page);
std::string script_hash(std::string_view text);

}  // namespace app
