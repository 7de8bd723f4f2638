/*
 * Reads a video's ID out of an address and chooses the address that stands for a job. An ID is
 * accepted only if the text names the site and a known marker comes right before exactly 11
 * allowed characters.
 */
#include "video_store/channels/addresses.h"

#include <algorithm>

#include "base/json/member.h"
#include "base/text/ascii.h"

namespace app {

namespace {

constexpr std::string_view site = "youtube.com", short_site = "youtu.be";

bool is_id_char(char c) {
    return stage::is_ascii_word(c) || c == '-' || c == '_';
}

// Finds the position of the ID. An address may have it in a query, whatever its path is.
size_t find_id(std::string_view text) {
    // The order of this list decides, not the place in the text, so "v=" wins over a marker in the
    // path. Only the first marker found is tried.
    for (std::string_view marker : {"v=", "youtu.be/", "/shorts/", "/embed/", "/live/"}) {
        const size_t at = text.find(marker);
        if (at != text.npos) return at + marker.size();
    }
    return text.npos;
}

}  // namespace

std::optional<std::string> parse_youtube_video_id(std::string_view text) {
    if (!text.contains(site) && !text.contains(short_site)) return std::nullopt;
    const size_t begin = find_id(text);
    if (begin == text.npos) return std::nullopt;
    text.remove_prefix(begin);
    const size_t length = size_t(std::ranges::find_if_not(text, is_id_char) - text.begin());
    // The run ends at the first other character, such as "&" or "?". A run of 12 gives nothing
    // rather than its first 11.
    return length == 11 ? std::optional(std::string(text.substr(0, length))) : std::nullopt;
}

std::string video_address(const stage::JsonValue& job) {
    const std::string_view page = stage::text_at(job, {"webpage_url"});
    return std::string(page.empty() ? stage::text_at(job, {"source"}) : page);
}

}  // namespace app
