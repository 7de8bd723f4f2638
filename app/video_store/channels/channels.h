// Channels that the user follows, and their videos.
#pragma once

#include <span>

#include "base/json/record.h"
#include "video_store/query.h"

namespace app {

// One video of a listing, as save_channel takes it. The optional numbers tell an unknown value
// from a zero. For example, if a listing gives 3 seconds and 1 view and the next gives only 2
// views, the video ends up with 3 seconds and 2 views.
struct ChannelVideoEntry {
    std::string video_id;
    std::string kind;  // "video" or "short"
    std::string title = {}, url = {}, thumb = {};
    std::optional<double> duration = {};  // seconds
    std::optional<int64_t> views = {};
    // Entries that leave it out all say 0, so a caller has to number them if their order matters.
    int64_t position = 0;  // in the channel's list
};
// Stores a complete listing or nothing. Videos that aren't listed any more are kept, and so are known details
// that it lacks.
VideoAnswer<void> save_channel(Database& database, const std::string& id, const std::string& title,
                               const std::string& handle, std::span<const ChannelVideoEntry> videos,
                               int64_t now);

// One channel in the answer of list_channels. The count covers the stored videos, not just the
// last listing: after a listing of "a" and "s" and then one of "b" and "a", it is 3.
struct ChannelSummary {
    std::string id, title, handle;
    int64_t fetched_at = 0;  // milliseconds since 1970
    int64_t count = 0;
    std::string thumb;
};
// The pointer only selects the overload for this type and is never read.
constexpr auto json_record(ChannelSummary*) {
    using stage::json_member, stage::Required;
    return stage::json_members("ChannelSummary", json_member<&ChannelSummary::id>("id", Required),
                               json_member<&ChannelSummary::title>("title", Required),
                               json_member<&ChannelSummary::handle>("handle", Required),
                               json_member<&ChannelSummary::fetched_at>("fetched_at", Required),
                               json_member<&ChannelSummary::count>("count", Required),
                               json_member<&ChannelSummary::thumb>("thumb", Required));
}
// The most recently fetched first.
VideoAnswer<std::vector<ChannelSummary>> list_channels(Database& database);

// A stored video with what is known about it at the time of the call. Its job is found through the
// video's ID, so an empty `url` doesn't prevent a match.
struct ChannelVideo {
    std::string video_id, kind, title, url, thumb;
    std::optional<double> duration;
    std::optional<int64_t> views;
    // With fetches at 10 and 20, a video first listed at 20 is new until the next fetch, even if
    // that one lists nothing. After a channel's first fetch no video is new.
    bool is_new = false;                        // appeared since the fetch before the last one
    // A finished job is preferred to a failed one, and a failed one to a running one. Between two
    // running jobs the later one wins.
    std::optional<std::string> job, job_state;  // its analysis: "done", "error" or "running"
    bool operator==(const ChannelVideo&) const = default;
};
constexpr auto json_record(ChannelVideo*) {
    using stage::json_member, stage::Required, stage::Always;
    // The optional members take Always and the others Required. A new member should follow the
    // same rule.
    return stage::json_members("ChannelVideo", json_member<&ChannelVideo::video_id>("video_id", Required),
                               json_member<&ChannelVideo::kind>("kind", Required),
                               json_member<&ChannelVideo::title>("title", Required),
                               json_member<&ChannelVideo::url>("url", Required),
                               json_member<&ChannelVideo::thumb>("thumb", Required),
                               json_member<&ChannelVideo::duration>("duration", Always),
                               json_member<&ChannelVideo::views>("views", Always),
                               json_member<&ChannelVideo::is_new>("is_new", Required),
                               json_member<&ChannelVideo::job>("job", Always),
                               json_member<&ChannelVideo::job_state>("job_state", Always));
}

struct ChannelDetail {
    std::string id, title, handle;
    int64_t fetched_at = 0;
    std::vector<ChannelVideo> videos;
};
constexpr auto json_record(ChannelDetail*) {
    using stage::json_member, stage::Required;
    return stage::json_members("ChannelDetail", json_member<&ChannelDetail::id>("id", Required),
                               json_member<&ChannelDetail::title>("title", Required),
                               json_member<&ChannelDetail::handle>("handle", Required),
                               json_member<&ChannelDetail::fetched_at>("fetched_at", Required),
                               json_member<&ChannelDetail::videos>("videos", Required));
}
// There are two layers: an error if the database fails, and an empty optional if no channel with
// this ID was saved.
VideoAnswer<std::optional<ChannelDetail>> load_channel_detail(Database& database, const std::string& id);

}  // namespace app
