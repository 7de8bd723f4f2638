/*
 * Turns the path of a request into one of the pages' files, and finds its media type and the
 * script hashes for its policy. get_frontend_asset decodes the path, derives several keys from it
 * and tries them in turn with asset_get, which asks the store. The bytes are shared with the store
 * through a pointer rather than copied.
 */
#include "platform/assets.h"

#include <algorithm>

#include "base/text/unicode.h"
#include "platform/asset_store.h"

namespace app {

using namespace stage;

namespace {

struct AssetType {
    std::string_view extension, type;
};
constexpr AssetType types[] = {
    {".html", "text/html; charset=utf-8"},
    {".js", "text/javascript; charset=utf-8"},
    {".css", "text/css; charset=utf-8"},
    {".json", "application/json"},
    {".txt", "text/plain; charset=utf-8"},
    {".svg", "image/svg+xml"},
    {".png", "image/png"},
    {".jpg", "image/jpeg"},
    {".webp", "image/webp"},
    {".woff2", "font/woff2"},
    {".ttf", "font/ttf"},
    {".wasm", "application/wasm"},
};

// Returns -1 for anything but a hexadecimal digit. Setting the bit 32 turns 'A' to 'F' into small
// letters.
int digit(char c) {
    if (c >= '0' && c <= '9') return c - '0';
    c |= 32;
    return c >= 'a' && c <= 'f' ? c - 'a' + 10 : -1;
}

}  // namespace

// "%2e" becomes 2 * 16 + 14 = 46, a dot, while an incomplete escape such as "%2" stays as it is.
// The conversion to UTF-8 waits for the whole text, since one character can take several escapes.
std::string percent_decoded(std::string_view text) {
    std::string decoded;
    for (size_t i = 0; i < text.size(); ++i) {
        const bool escaped =
            text[i] == '%' && i + 2 < text.size() && digit(text[i + 1]) >= 0 && digit(text[i + 2]) >= 0;
        decoded += escaped ? char(digit(text[i + 1]) * 16 + digit(text[i + 2])) : text[i];
        if (escaped) i += 2;
    }
    return to_utf8(decoded);
}

std::optional<FrontendAsset> asset_get(const std::string& key) {
    auto bytes = find_stored_asset(key);
    if (!bytes) return {};
    return FrontendAsset{key, std::move(bytes)};
}

std::optional<FrontendAsset> get_frontend_asset(std::string_view path) {
    if (path.ends_with('/')) path.remove_suffix(1);
    std::string name = percent_decoded(path);
    if (name.empty()) name = "index.html";
    if (name.starts_with('/')) name.erase(0, 1);
    // The order decides: "/design/" is "design" by now and tries "/design", "/design.html",
    // "/design/index.html" and at last the index page.
    for (const std::string& key :
         {"/" + name, "/" + name + ".html", "/" + name + "/index.html", std::string("/index.html")}) {
        if (auto found = asset_get(key)) return found;
    }
    return {};
}

std::string_view asset_type(std::string_view key) {
    const auto* found =
        std::ranges::find_if(types, [&](const AssetType& type) { return key.ends_with(type.extension); });
    return found == std::end(types) ? "application/octet-stream" : found->type;
}

std::vector<std::string> asset_csp_hashes(const FrontendAsset& page) {
    std::vector<std::string> hashes = stored_script_hashes();
    std::ranges::move(inline_script_hashes(*page.bytes), std::back_inserter(hashes));
    return hashes;
}

}  // namespace app
