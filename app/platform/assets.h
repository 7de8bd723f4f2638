// The files of the front end: pages, scripts, fonts, pictures. Any part of the program may read them.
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

// The file of exactly that key.
std::optional<FrontendAsset> asset_get(const std::string& key);
// What a page gets for an address's path, still percent-encoded: a path that is no file gets the index page,
// whose router knows it.
std::optional<FrontendAsset> get_frontend_asset(std::string_view path);

// Hashes of all scripts and of the page's inline ones, as sources of a policy: 'sha256-…'.
std::vector<std::string> asset_csp_hashes(const FrontendAsset& page);

std::string percent_decoded(std::string_view text);
// By the extension of a key or path.
std::string_view asset_type(std::string_view key);

// Of the scripts within a page.
std::vector<std::string> inline_script_hashes(std::string_view page);
std::string script_hash(std::string_view text);

}  // namespace app
