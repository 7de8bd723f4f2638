/*
 * Turns what the user typed into a channel ID, collects the channel's videos from the site, and
 * stores them. The listing is complete before anything is saved, so a failed fetch leaves the
 * stored channel as it was.
 */
#include "video_jobs/site/channels.h"

#include "base/message.h"
#include "command/page_requests.h"
#include "video_tools/site/channel_address.h"
#include "video_tools/site/reels.h"

namespace app {

using namespace stage;

namespace {

// The input must parse as a channel even if it is a stored ID, since the lookup comes afterwards.
VideoAnswer<std::string> find_channel_id(const std::string& input) {
    auto id = parse_channel_input(input);
    if (!id)
        return fail(
            std::string("유튜브 채널(예: @이름) 또는 인스타그램 릴스 탭(예: "
                        "https://www.instagram.com/이름/reels/) 주소가 아니에요"));
    // A handle in other letters than ASCII is stored as it was typed. Read as an address, it would be a
    // different channel.
    Database database = TRY(open_main_db());
    const auto stored = TRY(query_videos(database, "SELECT 1 FROM channels WHERE id = ?1", {input}));
    return stored.empty() ? *std::move(id) : input;
}

}  // namespace

VideoAnswer<ChannelDetail> fetch_channel(App& app, const std::string& input) {
    const std::string id = TRY(find_channel_id(input));
    const auto account = parse_instagram_handle(id);
    // Reels need the `Platform` in the app's state, which must be there because the pointer isn't
    // checked.
    const ChannelListing listing =
        account ? TRY(collect_reels(*app.state.find<Platform>(), *account)) : TRY(list_channel(id));
    Database database = TRY(open_main_db());
    TRY(save_channel(database, id, listing.title, listing.handle, listing.videos, int64_t(unix_time_ms())));
    // Read back instead of built from the listing, so the answer includes what the database knows,
    // such as the job that belongs to a video.
    auto channel = TRY(load_channel_detail(database, id));
    if (!channel)
        return fail(
            std::string(account ? "인스타그램 채널을 저장하지 못했어요" : "채널을 저장하지 못했어요"));
    return *std::move(channel);
}

}  // namespace app
