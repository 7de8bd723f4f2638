// Tests data from outside sites: channels, reels sent by a page, and the page of a video.
#include <gmock/gmock.h>

#include <future>
#include <semaphore>

#include "backend/services.h"
#include "backend/stand_in.h"
#include "base/text/base64.h"
#include "platform/none/none.h"
#include "video_tools/site/reels.h"
#include "video_tools/site/site_page.h"

namespace app {
namespace {

using namespace stage;

JsonValue json(std::string_view text) {
    return parse_json(text).value();
}

TEST(ChannelLists, KeepWhatEachListSays) {
    // The entry 7 has no id, so it is skipped but uses up position 0. Two pictures are equally
    // wide, so the last one must win.
    const ChannelListing listing =
        read_channel_lists(json(R"({"channel": "", "uploader_id": "@a", "entries": [
            7, {"id": "v1", "title": "영상", "duration": 61, "view_count": 12, "thumbnails": [
                {"url": "https://i/1", "width": 120}, {"url": "https://i/2", "width": 480},
                {"url": "https://i/3", "width": 480}]}]})"),
                           json(R"({"channel": "이름", "uploader_id": "@b", "entries": [
            {"id": "s1", "title": null, "view_count": 1.5}]})"));
    // The empty title of the first list gives way to that of the second, but the handle comes from
    // the first, although both have one.
    EXPECT_EQ(listing.title, "이름");
    EXPECT_EQ(listing.handle, "@a");
    ASSERT_EQ(listing.videos.size(), 2u);
    const ChannelVideoEntry &video = listing.videos[0], &small = listing.videos[1];
    EXPECT_EQ(video.url + video.thumb, "https://www.youtube.com/watch?v=v1https://i/3");
    EXPECT_EQ(video.position, 1);
    EXPECT_EQ(video.duration, 61);
    EXPECT_EQ(video.views, 12);
    EXPECT_EQ(small.kind + small.url, "shorthttps://www.youtube.com/shorts/s1");
    EXPECT_EQ(small.thumb, "https://i.ytimg.com/vi/s1/hqdefault.jpg");
    // 1.5 is not a whole number of views, the duration is missing, and the position is 0.
    EXPECT_FALSE(small.views || small.duration || small.position);
}

TEST(Reels, AreTakenFromAnAddressOnlyAsWhatTheyAre) {
    // Packs the items as decode expects them. The parameter "x" comes first, so data_of has to
    // look beyond it.
    const auto hand_over = [](std::string_view items) {
        std::string data = base64_text(items);
        std::ranges::replace(data, '+', '-');
        std::ranges::replace(data, '/', '_');
        // Without padding, find returns npos, and erase would throw. With min, it erases nothing
        // at the end instead.
        data.erase(std::min(data.find('='), data.size()));
        return read_handed_reels("https://reels.invalid/reels?x=1&d=" + data).value();
    };
    // The first id contains dots and slashes and the last is a number, so only the two in the
    // middle remain, at positions 1 and 2.
    const auto reels = hand_over(R"([{"id": "../../x", "title": "a"}, {"id": "Abc_-12", "title": " "},
        {"id": "Abcdef", "title": "제목?>", "thumb": "file:///etc/passwd"}, {"id": 7}])");
    ASSERT_TRUE(reels) << reels.error();
    ASSERT_EQ(reels->size(), 2u);
    EXPECT_EQ((*reels)[0].title, "Abc_-12");
    EXPECT_EQ((*reels)[0].position, 1);
    EXPECT_EQ((*reels)[1].url, "https://www.instagram.com/reel/Abcdef/");
    EXPECT_EQ((*reels)[1].thumb, "");
    // An empty list is valid JSON but has no reels, while an object fails earlier because it isn't
    // a list.
    EXPECT_EQ(hand_over("[]").error(), "이 페이지에서 릴스를 찾지 못했어요");
    EXPECT_THAT(hand_over("{}").error(), testing::StartsWith("릴스 목록 JSON 오류: "));

    const auto error = [](std::string_view query) {
        return read_handed_reels(fill("https://reels.invalid/reels{}", query)).value().error();
    };
    // "W10" is Base64 for "[]". So "dd" fails only because of its name, and "W10=" only because of
    // its padding.
    EXPECT_EQ(error(""), "릴스 데이터가 비어 있어요");
    EXPECT_EQ(error("?dd=W10"), "릴스 데이터가 비어 있어요");
    EXPECT_THAT(error("?d=W10="), testing::StartsWith("릴스 목록 디코딩 오류: "));
    // From another host, the same data is not a handover, which gives nothing instead of an error.
    EXPECT_FALSE(read_handed_reels("https://www.instagram.com/reels?d=W10"));
}

// Does everything immediately, on the calling thread.
struct OneSite : PlainPlatform {
    // The settings of the last window, whose callbacks the test calls as a browser would.
    SiteSettings site;
    std::binary_semaphore opened{0};
    bool is_open = false;

    // Because nothing is put off, may_open has already closed the window when it returns.
    void on_main(std::function<void()> work) override { work(); }
    Result<void, std::string> open_site(SiteSettings settings) override {
        // There is one window for a label, so opening another ends the collection of the earlier
        // one.
        close_site(settings.label);
        site = std::move(settings);
        is_open = true;
        // Comes last, because the waiting test reads the settings as soon as it is released.
        opened.release();
        return {};
    }
    void close_site(const std::string&) override {
        // Marked as closed before the callback runs, so closing again does nothing.
        if (std::exchange(is_open, false)) site.closed();
    }
};

TEST(Reels, CountOnlyFromTheirOwnSiteAndForTheLastWindow) {
    OneSite platform;
    const auto collect = [&](const char* account) {
        // collect_reels blocks until its collection ends, so it needs a thread of its own. Waiting
        // for the window makes sure that the settings belong to this account.
        auto reels =
            std::async(std::launch::async, [=, &platform] { return collect_reels(platform, account); });
        platform.opened.acquire();
        return reels;
    };
    auto first = collect("a");
    // A copy, because the second window replaces the settings.
    const SiteSettings earlier = platform.site;
    auto second = collect("b");
    EXPECT_EQ(first.get().error(), "릴스 수집 창을 닫아 가져오기를 취소했어요");
    EXPECT_EQ(platform.site.address, "https://www.instagram.com/b/reels/");

    const std::string reels = "https://reels.invalid/reels?d=W3siaWQiOiJBYmNkZWYifV0";  // [{"id":"Abcdef"}]
    EXPECT_TRUE(platform.site.may_open("https://www.instagram.com/accounts/login/", ""));
    // This host only begins like the real one. The data is refused, and the collection goes on.
    EXPECT_FALSE(platform.site.may_open(reels, "https://www.instagram.com.example.com/"));
    // A late handover from the first window. Its collection has ended, so the reels are dropped,
    // and the second window stays open although it has the same label.
    EXPECT_FALSE(earlier.may_open(reels, "https://www.instagram.com/a/reels/"));
    EXPECT_TRUE(platform.is_open);
    // The answer is false even for accepted reels, so the closed window is what shows the
    // difference.
    EXPECT_FALSE(platform.site.may_open(reels, "https://www.instagram.com/b/reels/"));
    EXPECT_FALSE(platform.is_open);
    // Closing the window also reported a cancellation, but the reels came first and count.
    const ChannelListing listing = second.get().value();
    EXPECT_EQ(listing.handle, "@b");
    EXPECT_EQ(listing.videos.at(0).video_id, "Abcdef");
}

TEST(PaidPromotion, IsWhatTheVideosPageSays) {
    StandInService site;
    service_addresses().video_site = site.address();
    const auto read = [&](const char* page) {
        // The status 429 shows that the text of the page decides, not the status.
        site.answer("GET /watch?v=abc", {.status = 429, .body = page});
        const auto paid = read_paid_promotion("abc");
        return paid ? *paid ? "paid" : "not paid" : "unknown";
    };
    EXPECT_STREQ(read("var ytInitialPlayerResponse = {paidContentOverlay: 1}"), "paid");
    EXPECT_STREQ(read("ytInitialPlayerResponse"), "not paid");
    EXPECT_STREQ(read("paidContentOverlay"), "unknown");  // a page that asks for consent
}

}  // namespace
}  // namespace app
