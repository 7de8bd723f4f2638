// Tests the upkeep of an analysed library: comments, advertisements and clean-up.
#include "agents/test_agents.h"
#include "backend/services.h"
#include "base/json/member.h"
#include "base/message.h"
#include "media/library.h"
#include "system/loopback.h"
#include "video_jobs/library/cleanup.h"
#include "video_jobs/site/ads.h"
#include "video_jobs/site/channels.h"
#include "video_jobs/site/comments.h"
#include "video_store/enrich_data.h"
#include "video_store/job_rows.h"
#include "video_store/library/job_list.h"

namespace app {
namespace {

using namespace stage;
using testing::HasSubstr;
namespace fs = std::filesystem;

// The ID at the end appears again in the channel test, where it links a listed video to a job.
constexpr const char* address = "https://www.youtube.com/watch?v=abcdefghijk";

// Sets up a library with its own agents, database and app. Members are constructed in order, so
// `home` is in place before the database is opened, and it outlives both the database and the app.
struct Upkeep : testing::Test {
    AgentHome home{"[]"};
    Database database = *open_main_db();
    App app;

    // Closes the queue while the app and the database still exist, since members are destroyed
    // after this body.
    ~Upkeep() override { video_queue(app).close(); }

    // Adds a job from which everything was learned.
    fs::path add_job(const std::string& id, const std::string& source = address) {
        const fs::path folder = *video_job_dir(id);
        fs::create_directories(folder / "frames");
        // Seven files of 5 bytes each, so that the sizes in the clean-up test can be counted by
        // hand. The gap in the frame numbers is deliberate input: the result below refers to some
        // frames, and 000002 isn't one that has to be kept.
        for (const char* name : {"video.mp4", "audio.wav", "result.json", "frames/000001.jpg",
                                 "frames/000002.jpg", "frames/000004.jpg", "frames/000005.jpg"})
            EXPECT_TRUE(write_file(folder / name, "12345"));
        EXPECT_TRUE(insert_video_job_row(database, {.id = id, .source = source, .dir = folder}));
        EXPECT_TRUE(store_video_result(
            database, parse_json(fill(R"({"id": "{}", "source": "{}", "title": "제목", "dir": "{}", "moments":
                [{"frames": [{"path": "/f/000005.jpg"}], "items": [{"frame_second": 2.5}]}]})",
                                      id, source, folder.native()))
                          .value()));
        EXPECT_TRUE(finish_video_job(database, id, {}, 1));
        // The batch runs for comments and advertisements skip jobs in other states than "done".
        EXPECT_TRUE(set_video_enrich_state(database, id, {.state = "done"}, 1));
        return folder;
    }
    // Reads from the database on each call, so the tests see what was really stored. A missing key
    // gives null.
    JsonValue learned(const std::string& id, std::string_view key) {
        const JsonValue enrich = load_video_enrich(database, id).value();
        return json_at(enrich, {"data", key});
    }
};

// Four identical jobs differ in one respect each: v1 is free, v2 is in the queue, v3 has its video
// in the editor, and v4 wasn't fully analysed.
TEST_F(Upkeep, CleaningTakesOnlyMediaThatNobodyNeeds) {
    const fs::path free = add_job("v1"), busy = add_job("v2"), used = add_job("v3"), open = add_job("v4");
    // Has to stay in scope: holding the place is what makes v2 busy during the clean-up.
    const auto place = video_queue(app).try_take("v2");
    ASSERT_TRUE(database.run(std::string(editor_media_tables)));
    ASSERT_TRUE(
        database.run(fill("INSERT INTO editor_media VALUES ('m1', 'p', 'video', 'n', '{}', 1, 0, 0, "
                          "0, 0, 0)",
                          (used / "video.mp4").native())));
    ASSERT_TRUE(set_video_enrich_state(database, "v4", {.state = "error"}, 1));

    // v1 gives up its video, its sound and frame 000002, which is 3 files and 15 bytes. v3 keeps
    // the video that the editor uses and gives up the other two, which is 10 bytes. Together that
    // is 5 files and 25 bytes: 5 of video, 10 of audio and 10 of frames.
    const CleanupSummary all = {.jobs = 2, .files = 5, .bytes = 25, .video = 5, .audio = 10, .frames = 10};
    EXPECT_EQ(preview_cleanup(app).value(), all);
    // The same numbers after the preview show that the preview itself removed nothing. The second
    // run finds nothing left to remove.
    EXPECT_EQ(run_cleanup(app).value(), all);
    EXPECT_EQ(run_cleanup(app).value(), CleanupSummary());
    for (const char* name : {"result.json", "frames/000001.jpg", "frames/000004.jpg", "frames/000005.jpg"})
        EXPECT_TRUE(fs::exists(free / name)) << name;
    // The same three files are gone from v1 but untouched in the busy job and in the one with an
    // error.
    for (const char* name : {"video.mp4", "audio.wav", "frames/000002.jpg"}) {
        EXPECT_FALSE(fs::exists(free / name)) << name;
        EXPECT_TRUE(fs::exists(busy / name)) << name;
        EXPECT_TRUE(fs::exists(open / name)) << name;
    }
    EXPECT_TRUE(fs::exists(used / "video.mp4"));
}

// Finishing v1 again with an error text turns it into a failed job. The request also names a good
// job and an unknown one: neither makes it fail, and the good one keeps its files.
TEST_F(Upkeep, FailedVideosCanBePutAway) {
    const fs::path failed = add_job("v1"), good = add_job("v2", "b.mp4");
    ASSERT_TRUE(finish_video_job(database, "v1", "망가짐", 1));
    ASSERT_TRUE(put_failed_videos_away(app, {"v1", "v2", "none"}));
    EXPECT_FALSE(fs::exists(failed / "video.mp4"));
    EXPECT_TRUE(fs::exists(good / "video.mp4"));
    const auto jobs = query_video_job_list(database).value();
    for (const VideoJobEntry& job : jobs) EXPECT_EQ(job.replaced, job.id == "v1");
}

// Covers the order of precedence: a user's choice made during the request beats the site's label,
// a label beats having no judgement, and a model is asked for videos that have no page on the
// site.
TEST_F(Upkeep, AUsersMarkOutlivesTheCheckThatWasUnderWay) {
    add_job("v1");
    add_job("v2", "film.mp4");
    bool marks = false;
    // The server stores the user's choice before it replies. The choice therefore falls between
    // the check's first look at the data and its attempt to store, without depending on timing.
    const auto site = LoopbackServer::start(0, [&](HttpConnection& peer) {
                          peer.read_head(8192, std::chrono::seconds(5));
                          if (marks) (void)set_ad("v1", false);
                          peer.write(
                              "HTTP/1.1 200 OK\r\nConnection: close\r\n\r\n"
                              "ytInitialPlayerResponse paidContentOverlay");
                      }).value();
    // Sends the check to the local server instead of the real site.
    service_addresses().video_site = fill("http://127.0.0.1:{}", site->port());
    EXPECT_EQ(check_paid_promotion_flag("v1"), true);
    EXPECT_EQ(text_at(learned("v1", "ad"), {"by"}), "youtube");
    marks = true;
    EXPECT_EQ(check_paid_promotion_flag("v1"), false);
    // Comparing the whole text shows that the check added nothing to the user's record, not even
    // `paid`.
    EXPECT_EQ(json_text(learned("v1", "ad")), R"({"by":"user","reason":"","value":false})");

    // Videos from other sites have no such page, so a model is asked.
    home.play(R"([{"program": "claude", "steps": [{"reply": {"ad": true, "reason": "협찬"}}]}])");
    const AdCounts counts = detect_ads(app).value();
    // Only v2 is examined, and it adds 1 to each number. If v1 were examined again, its stored
    // false would raise `checked` to 2 and the sum to 3.
    EXPECT_EQ(counts.checked + counts.ads, 2u);
    EXPECT_EQ(json_text(learned("v2", "ad")), R"({"by":"auto","paid":false,"reason":"협찬","value":true})");
    // Both videos have a judgement and a finished check now, so the second run skips them.
    EXPECT_EQ(detect_ads(app)->checked, 0u);
    // An earlier judgement is kept, without repeating its reason.
    ASSERT_TRUE(put_video_enrich_data(database, "v2", knowledge("ad"), {}));
    // The record was just emptied, so the judgement can only come from the facts, as in older
    // data.
    ASSERT_TRUE(put_video_enrich_data(database, "v2", knowledge("dataset"),
                                      JsonValue::Object{{"ad", true}, {"ad_reason", "협찬 영상"}}));
    // The first round takes the reason from the facts and the second from the record written by
    // the first. The text must be the same after both.
    for (int i = 0; i < 2; ++i) EXPECT_EQ(check_paid_promotion_flag("v2"), true);
    EXPECT_EQ(text_at(learned("v2", "ad"), {"reason"}), "협찬 영상");
}

// Goes through the outcomes of fetching: success, a video from another site, a passing failure, a
// lasting failure, and an agent that can't answer.
TEST_F(Upkeep, CommentsStayWhenTheyCannotBeRenewed) {
    add_job("v1");
    add_job("v2", "film.mp4");
    home.install("yt-dlp");
    const std::string said = R"({"text": "좋다", "like_count": 1})";
    // The view count isn't a whole number, so it must be stored as null, while the like count is
    // kept.
    home.play(fill(R"([{"program": "yt-dlp", "steps": [{"print": {"like_count": 90, "view_count": 1.5,
                        "comments": [{}, {}, {}]}}]}, {"program": "claude"}])",
                   said, said, said));
    const CommentCounts counts = fetch_missing_comments(app).value();
    EXPECT_EQ(counts.done, 2u);  // the other one isn't from a site
    const JsonValue record = learned("v1", "comments");
    EXPECT_EQ(whole_at(record, {"likes"}), 90);
    EXPECT_EQ(json_at(record, {"views"}), JsonValue());
    EXPECT_EQ(list_at(record, {"top"}).size(), 3u);
    EXPECT_TRUE(json_at(record, {"analysis", "mood"}).find("summary"));
    // v2 counted as done, but nothing was stored for it.
    EXPECT_EQ(learned("v2", "comments"), JsonValue());
    EXPECT_EQ(text_at(home.runs()[0], {"program"}), "yt-dlp");

    // Prints a warning before the error and exits with 1. The expected message further down
    // contains the error line without the warning.
    const auto play_failure = [&](const char* why) {
        home.play(fill(R"([{"program": "yt-dlp", "steps": [{"errors": "WARNING: old\nERROR: {}\n"}],
                            "status": 1}])",
                       why));
    };
    play_failure("[Errno -2] no network");
    EXPECT_EQ(summarize_video_comments(app, "v1").error(),
              "댓글을 가져오지 못했어요: ERROR: [Errno -2] no network");
    // The failed renewal left the earlier record exactly as it was.
    EXPECT_EQ(learned("v1", "comments"), record);
    add_job("v3");
    // v1 has its comments and v2 needs none, so the one failure is v3. A network problem says
    // nothing about the video, so no note is stored.
    EXPECT_EQ(fetch_missing_comments(app)->failed, 1u);
    EXPECT_EQ(learned("v3", "comments"), JsonValue());
    play_failure("429");
    // This time the failure counts as lasting. The note is stored with its error text, and the
    // next run skips v3.
    EXPECT_EQ(fetch_missing_comments(app)->failed, 1u);
    EXPECT_THAT(std::string(text_at(learned("v3", "comments"), {"error"})), HasSubstr("429"));
    EXPECT_EQ(fetch_missing_comments(app)->failed, 0u);  // not tried again
    // An agent that has reached its limit says nothing about the video.
    add_job("v4");
    home.play(R"([{"program": "yt-dlp", "steps": [{"print": {"comments": [{}, {}, {}]}}]},
                       {"program": "claude", "steps": [{"errors": "limit"}], "status": 1}])");
    // Fetching works here, but summing up fails. Both rounds report a failure because nothing is
    // noted and v4 stays in the list.
    for (int i = 0; i < 2; ++i) EXPECT_EQ(fetch_missing_comments(app)->failed, 1u);
    EXPECT_EQ(learned("v4", "comments"), JsonValue());
    EXPECT_EQ(summarize_video_comments(app, "none").error(), "분석이 끝나지 않은 영상이에요");
}

// A channel must be stored with its videos or not at all, and what is already stored must survive
// failed attempts with other input.
TEST_F(Upkeep, AChannelIsFetchedWholeOrNotAtAll) {
    home.install("yt-dlp");
    // Answers the request for the videos tab with the given listing and fails the other one. A
    // channel without shorts is normal, so that error mustn't spoil the fetch.
    const auto play = [&](const char* videos) {
        home.play(fill(R"([{"program": "yt-dlp", "asked": "/videos", "steps": [{"print": {}}]},
            {"program": "yt-dlp", "steps": [{"errors": "ERROR: This channel does not have a shorts tab"}],
             "status": 1}])",
                       videos));
    };
    play(R"({"channel": "이름", "entries": [{"id": "abcdefghijk", "title": "영상"}]})");
    add_job("v1");
    const ChannelDetail channel = fetch_channel(app, "@이름").value();
    EXPECT_EQ(channel.title, "이름");
    ASSERT_EQ(channel.videos.size(), 1u);
    // The listed ID is the one in `address`, so the stored video is linked to job v1.
    EXPECT_EQ(channel.videos[0].job, "v1");
    // The ID means the same channel, whatever letters it contains.
    EXPECT_EQ(fetch_channel(app, channel.id)->id, channel.id);

    // An empty listing and one that can't be read are both errors, with different messages.
    play(R"({"entries": []})");
    EXPECT_EQ(fetch_channel(app, "@b").error(), "이 채널에서 영상을 찾지 못했어요");
    play(R"("{")");
    EXPECT_THAT(fetch_channel(app, "@b").error(), HasSubstr("채널 목록을 읽지 못했어요: "));
    // Fetching the first channel twice made one entry, and the failed attempts with "@b" added
    // none.
    EXPECT_EQ(list_channels(database)->size(), 1u);
    EXPECT_THAT(fetch_channel(app, "https://example.com/").error(), HasSubstr("주소가 아니에요"));
}

}  // namespace
}  // namespace app
