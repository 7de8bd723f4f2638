/*
 * Decides in a fixed order whether a video belongs to a server, and the first check that settles
 * it ends the search. Exclusion comes before the list of videos, so an id in both stays out. For
 * the others, each list of the rule that has texts must match, while the entries within one list
 * are alternatives. Ads are dealt with last, so a listed ad belongs to the server regardless of
 * "exclude_ads".
 */
#include "video_text/selection.h"

#include <algorithm>

#include "base/json/member.h"
#include "video_store/channels/channel_marker.h"

namespace app {

using namespace stage;

namespace {

template <class Fits>
bool has_entry(const JsonValue::Array& list, const Fits& fits) {
    return std::ranges::any_of(list, [&](const JsonValue& entry) {
        const auto* text = entry.get<std::string>();
        return text && fits(*text);
    });
}

// Entries of other types don't count, so a list such as [7] sets no condition, just like an empty
// one.
bool has_texts(const JsonValue::Array& list) {
    return has_entry(list, [](const std::string&) { return true; });
}

// An entry includes all categories below it.
bool lies_in(std::string_view category, const std::string& entry) {
    // The separator is part of the comparison: "A › B" lies in "A", but "AB" doesn't.
    return category == entry || category.starts_with(entry + " ›");
}

}  // namespace

bool mcp_server_selects_video(const JsonValue& server, const VideoJobEntry& video) {
    const auto is = [](const std::string& text) {
        return [&](const std::string& entry) { return entry == text; };
    };
    if (has_entry(list_at(server, {"exclude"}), is(video.id))) return false;
    if (has_entry(list_at(server, {"videos"}), is(video.id))) return true;
    const JsonValue::Array& domains = list_at(server, {"rule", "domains"});
    const JsonValue::Array& categories = list_at(server, {"rule", "categories"});
    const JsonValue::Array& channels = list_at(server, {"rule", "channels"});
    // A rule without any condition selects nothing. Without this line, such a rule would let every
    // video through that isn't an ad.
    if (!has_texts(domains) && !has_texts(categories) && !has_texts(channels)) return false;
    if (has_texts(domains) && !has_entry(domains, is(video.domain))) return false;
    if (has_texts(categories) &&
        !has_entry(categories, [&](const std::string& entry) { return lies_in(video.category, entry); }))
        return false;
    const std::string channel = channel_marker(video.channel);
    if (has_texts(channels) && !has_entry(channels, is(channel))) return false;
    // Ads pass only if "exclude_ads" is literally false; with any other value they stay out.
    return video.ad != 1 || json_at(server, {"exclude_ads"}) == JsonValue(false);
}

}  // namespace app
