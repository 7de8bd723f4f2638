/*
 * Asks yt-dlp for the "videos" and "shorts" tabs of a channel, one after the other, and joins them
 * into one ChannelListing. A tab that the channel lacks becomes a null value, which adds no
 * videos, while other failures end the listing. read_channel_lists does the joining from JSON
 * alone, so it works without the program.
 */
#include "video_tools/site/channel_lists.h"

#include "base/json/member.h"
#include "base/message.h"
#include "system/run_tool.h"
#include "system/tools.h"
#include "video_store/known_texts.h"

namespace app {

using namespace stage;

namespace {

// A text because it is passed on as an argument. Both lists together hold at most 600 videos.
constexpr const char* most_entries = "300";  // in each list

VideoAnswer<JsonValue> list_channel_tab(const std::string& id, std::string_view tab) {
    const auto program = find_tool_in_search_path({"yt-dlp"});
    if (!program) return fail(std::string(no_yt_dlp));
    ChildCommand command = new_library_command(*program);
    command.time_limit = std::chrono::minutes(5);  // for comparison, long lists take about half a minute
    // --flat-playlist takes the entries from the list without opening each video, and -J prints
    // everything as one JSON value.
    command.add({"--flat-playlist", "-J", "--playlist-end", most_entries, fill("{}/{}", id, tab)});
    const auto text = run_tool_capture(std::move(command), "채널 목록 가져오기");
    // The program fails if a tab is missing, and only the words of its error tell this from a real
    // failure. If these words change, a channel without shorts can't be listed at all.
    const bool has_no_tab =
        !text && (text.error().contains("does not have a") || text.error().contains("This channel does not"));
    if (has_no_tab) return JsonValue();
    auto list = parse_json(TRY(text));
    if (!list) return fail(fill("채널 목록을 읽지 못했어요: {}", list.error().message));
    return *std::move(list);
}

// Chooses the widest, and the last one if several are equal.
std::string thumbnail_of(const JsonValue& entry, std::string_view id) {
    const JsonValue* widest = nullptr;
    for (const JsonValue& picture : list_at(entry, {"thumbnails"})) {
        if (!widest || whole_at(picture, {"width"}) >= whole_at(*widest, {"width"})) widest = &picture;
    }
    // Without a usable picture, the address is built from the id.
    const std::string_view address = widest ? text_at(*widest, {"url"}) : "";
    return address.empty() ? fill("https://i.ytimg.com/vi/{}/hqdefault.jpg", id) : std::string(address);
}

// The kind is stored with each video, and its id is appended to the page's address.
struct Tab {
    const char *kind, *page;
};
constexpr Tab videos_tab = {"video", "https://www.youtube.com/watch?v="},
              shorts_tab = {"short", "https://www.youtube.com/shorts/"};

void add_videos(ChannelListing& listing, const JsonValue& list, const Tab& tab) {
    int64_t position = 0;
    for (const JsonValue& entry : list_at(list, {"entries"})) {
        // Entries without an id are skipped but still counted, so the position remains the place
        // in the site's list. Each list starts at 0 again.
        const int64_t place = position++;
        const std::string id(text_at(entry, {"id"}));
        if (id.empty()) continue;
        // A missing number becomes -1 and then nothing, so it stays different from 0 views.
        const int64_t views = whole_at(entry, {"view_count"}, -1);
        listing.videos.push_back({.video_id = id,
                                  .kind = tab.kind,
                                  .title = std::string(text_at(entry, {"title"})),
                                  .url = tab.page + id,
                                  .thumb = thumbnail_of(entry, id),
                                  .duration = json_at(entry, {"duration"}).number(),
                                  .views = views < 0 ? std::nullopt : std::optional(views),
                                  .position = place});
    }
}

}  // namespace

ChannelListing read_channel_lists(const JsonValue& videos, const JsonValue& shorts) {
    ChannelListing listing;
    // The list of videos comes first, and the shorts only supply the title if it is still empty.
    for (const JsonValue* list : {&videos, &shorts}) {
        const std::string_view channel = text_at(*list, {"channel"}, text_at(*list, {"uploader"}));
        if (listing.title.empty()) listing.title = channel;
    }
    listing.handle = text_at(videos, {"uploader_id"}, text_at(shorts, {"uploader_id"}));
    add_videos(listing, videos, videos_tab);
    add_videos(listing, shorts, shorts_tab);
    return listing;
}

VideoAnswer<ChannelListing> list_channel(const std::string& id) {
    const JsonValue videos = TRY(list_channel_tab(id, "videos")),
                    shorts = TRY(list_channel_tab(id, "shorts"));
    ChannelListing listing = read_channel_lists(videos, shorts);
    // Reached if both tabs are missing or have no usable entries.
    if (listing.videos.empty()) return fail(std::string("이 채널에서 영상을 찾지 못했어요"));
    return listing;
}

}  // namespace app
