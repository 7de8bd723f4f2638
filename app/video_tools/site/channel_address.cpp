/*
 * Reduces the address of a channel to a form without the parts that differ between its pages.
 * parse_channel_input first takes a bare "@" handle, then tries Instagram and then YouTube. For
 * both sites, parse_address splits the text into a host and the pieces of its path, and the result
 * is put together again from a fixed site and the pieces that name the channel.
 */
#include "video_tools/site/channel_address.h"

#include <algorithm>
#include <vector>

#include "base/message.h"
#include "base/text/ascii.h"
#include "base/text/unicode.h"

namespace app {

using namespace stage;

namespace {

constexpr std::string_view site = "https://www.youtube.com", instagram = "https://www.instagram.com";

struct PageAddress {
    std::string host;  // without "www." and "m."
    // the parts of the path; letters outside ASCII are written as "%EA%B0%80"
    std::vector<std::string> pieces;
};

// Works byte by byte and keeps "%" as it is, so an address that is already encoded doesn't change.
// A space becomes "%20".
std::string percent_encoded(std::string_view text) {
    constexpr std::string_view digits = "0123456789ABCDEF";
    std::string encoded;
    for (char c : text) {
        // A plain char may be negative, which would give a wrong index into the digits below.
        const auto byte = uint8_t(c);
        if (byte > ' ' && byte < 0x7f) {
            encoded += c;
        } else {
            encoded += {'%', digits[byte >> 4], digits[byte & 15]};
        }
    }
    return encoded;
}

std::optional<PageAddress> parse_address(std::string_view text) {
    const size_t scheme = text.find("://");
    // An address without a scheme, such as "youtube.com/@a", is refused here.
    if (scheme == 0 || scheme == text.npos || !std::ranges::all_of(text.substr(0, scheme), is_ascii_word))
        return std::nullopt;
    text.remove_prefix(scheme + 3);
    // Cut off first, so that a "/" or "@" in the query can't be taken for a part of the path or
    // host.
    text = text.substr(0, text.find_first_of("?#"));
    std::string_view authority = text.substr(0, text.find('/'));
    text.remove_prefix(authority.size());
    // Without an "@", rfind returns npos, and npos + 1 is 0, so nothing is removed.
    authority.remove_prefix(authority.rfind('@') + 1);
    PageAddress address{lower_case(authority.substr(0, authority.find(':'))), {}};
    while (address.host.starts_with("www.")) address.host.erase(0, 4);
    while (address.host.starts_with("m.")) address.host.erase(0, 2);
    // Empty pieces are dropped: "/@a//videos/" gives "@a" and "videos". No slash follows the last
    // piece of "/a", so min keeps the removal within the text.
    while (!text.empty()) {
        const std::string_view piece = text.substr(0, text.find('/'));
        if (!piece.empty()) address.pieces.push_back(percent_encoded(piece));
        text.remove_prefix(std::min(piece.size() + 1, text.size()));
    }
    return address;
}

bool is_account_char(char c) {
    return is_ascii_word(c) || c == '.' || c == '_';
}

}  // namespace

std::optional<std::string> parse_instagram_handle(std::string_view text) {
    const auto address = parse_address(trim_white_space(text));
    if (!address || address->host != "instagram.com") return std::nullopt;
    const std::vector<std::string>& pieces = address->pieces;
    if (pieces.empty() || pieces.size() > 2) return std::nullopt;
    // Pages of the site itself, which stand where an account would.
    constexpr std::string_view reserved[] = {"p",      "tv",      "reel",    "reels",    "about",    "legal",
                                             "direct", "stories", "explore", "accounts", "developer"};
    // "/name" and "/name/reels" both give "name", but "/name/other" gives nothing.
    const bool is_account = std::ranges::find(reserved, lower_case(pieces[0])) == std::end(reserved) &&
                            std::ranges::all_of(pieces[0], is_account_char) &&
                            (pieces.size() == 1 || pieces[1] == "reels" || pieces[1] == "tagged");
    return is_account ? std::optional(pieces[0]) : std::nullopt;
}

std::optional<std::string> parse_channel_input(std::string_view input) {
    input = trim_white_space(input);
    while (input.ends_with('/')) input.remove_suffix(1);
    if (input.starts_with('@'))
        return input.size() > 1 ? std::optional(stage::fill("{}/{}", site, input)) : std::nullopt;
    if (const auto account = parse_instagram_handle(input)) return stage::fill("{}/{}", instagram, *account);
    const auto address = parse_address(input);
    if (!address || address->host != "youtube.com" || address->pieces.empty()) return std::nullopt;
    const std::vector<std::string>& pieces = address->pieces;
    // Later pieces are ignored, so "/@a/shorts" gives the same as "/@a".
    if (pieces[0].starts_with('@')) return stage::fill("{}/{}", site, pieces[0]);
    // In these forms the second piece names the channel: "/user/a/videos" becomes "/user/a", and
    // "/user" alone is refused.
    const bool is_channel = pieces[0] == "c" || pieces[0] == "user" || pieces[0] == "channel";
    if (!is_channel || pieces.size() < 2) return std::nullopt;
    return stage::fill("{}/{}/{}", site, pieces[0], pieces[1]);
}

}  // namespace app
