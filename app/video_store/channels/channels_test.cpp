/*
 * Saves listings of one channel into a test database and checks what comes back: order, new
 * videos, kept details, and the job that belongs to each video. The fixture's helpers write and
 * read the same channel "c", so each test builds up its history through successive fetches with
 * rising times. Jobs are added and finished between reads to see how the choice among them
 * changes.
 */
#include "video_store/channels/channels.h"

#include "video_store/test_videos.h"

namespace app {
namespace {

class Channels : public TestVideos {
  protected:
    // Has to return void because ASSERT_TRUE is used in it. A failure leaves only this helper, and
    // the test goes on.
    void fetch(std::vector<ChannelVideoEntry> videos, int64_t now) {
        ASSERT_TRUE(save_channel(database, "c", "채널", "@c", videos, now));
    }
    // Needs an earlier fetch, since it unwraps both the answer and the optional channel.
    std::vector<ChannelVideo> videos() { return load_channel_detail(database, "c").value().value().videos; }
};

TEST_F(Channels, TellWhatIsNewAndKeepWhatTheyKnow) {
    EXPECT_FALSE(load_channel_detail(database, "c").value());
    fetch({{.video_id = "a", .kind = "video", .thumb = "ta", .duration = 3, .views = 1},
           {.video_id = "s", .kind = "short", .thumb = "ts"}},
          10);
    // Nothing is new after the first fetch, or a newly followed channel would show all its videos
    // as new.
    for (const ChannelVideo& video : videos()) EXPECT_FALSE(video.is_new);

    // Leaves out "s" and the duration of "a". Both must survive, while the views of "a" change
    // from 1 to 2.
    fetch({{.video_id = "b", .kind = "video"}, {.video_id = "a", .kind = "video", .views = 2, .position = 1}},
          20);
    const auto now = videos();  // shorts come first
    ASSERT_EQ(now.size(), 3);
    EXPECT_EQ(now[0].video_id, "s");
    EXPECT_EQ(now[1].video_id, "b");
    EXPECT_TRUE(now[1].is_new);
    EXPECT_FALSE(now[2].is_new);
    EXPECT_EQ(now[2].duration, 3);
    EXPECT_EQ(now[2].views, 2);

    const auto list = list_channels(database).value();
    ASSERT_EQ(list.size(), 1);
    EXPECT_EQ(list[0].count, 3);
    EXPECT_EQ(list[0].thumb, "ts");  // "a" doesn't have a picture of its own any more
    EXPECT_EQ(list[0].fetched_at, 20);

    // An empty listing removes nothing, but it counts as a fetch. The one before it, at 20,
    // already had "b", so "b" is no longer new.
    fetch({}, 30);
    for (const ChannelVideo& video : videos()) EXPECT_FALSE(video.is_new);
}

TEST_F(Channels, LeadToTheBestJobOfAVideo) {
    // The empty ID checks that such a video doesn't match every address.
    fetch({{.video_id = "a_c", .kind = "video"}, {.video_id = "", .kind = "video", .position = 1}}, 10);
    add_job("v1", "https://x/aXc", 9);  // "_" isn't a wildcard here
    EXPECT_EQ(videos()[0].job, std::nullopt);
    add_job("v2", "https://x/a_c", 1);
    add_job("v3", "https://x/a_c", 2);
    EXPECT_EQ(videos()[0].job, "v3");
    EXPECT_EQ(videos()[0].job_state, "running");
    // The failed "v2" now beats the running "v3", although "v3" was added later. Once "v3" is
    // done, it wins again.
    ASSERT_TRUE(finish_video_job(database, "v2", "실패", 3));
    EXPECT_EQ(videos()[0].job, "v2");
    EXPECT_EQ(videos()[0].job_state, "error");
    ASSERT_TRUE(finish_video_job(database, "v3", std::nullopt, 3));
    EXPECT_EQ(videos()[0].job, "v3");
    EXPECT_EQ(videos()[0].job_state, "done");
    EXPECT_EQ(videos()[1].job, std::nullopt);
}

// A job takes the title of the listed video. If that title is empty ("b") or no such video is
// listed ("c"), the job is named by its address.
TEST_F(Channels, NameTheVideosThatAreAdded) {
    fetch({{.video_id = "a", .kind = "video", .title = "김치찌개", .url = "https://x/a"},
           {.video_id = "b", .kind = "video", .url = "https://x/b"}},
          10);
    // Unwraps the first column of the first row, so the job must exist already.
    const auto title = [&](const std::string& id) {
        return database.query("SELECT title FROM video_jobs WHERE id = ?1", {id})->front().front();
    };
    for (const auto& [id, title_then] :
         {std::pair("a", "김치찌개"), std::pair("b", "https://x/b"), std::pair("c", "https://x/c")}) {
        add_job(id, std::string("https://x/") + id);
        EXPECT_EQ(title(id), SqlValue(title_then));
    }
}

}  // namespace
}  // namespace app
