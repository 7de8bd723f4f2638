// Tests the queue, and how the library is updated from running jobs and from the disk.
#include <latch>

#include "agents/test_agents.h"
#include "base/json/file.h"
#include "base/json/member.h"
#include "command/page_requests.h"
#include "video_jobs/library/add.h"
#include "video_jobs/library/list.h"
#include "video_jobs/run/requests.h"
#include "video_store/enrich_data.h"
#include "video_store/job_rows.h"
#include "video_store/jobs.h"

namespace app {
namespace {

using namespace stage;
using testing::ElementsAre;
namespace fs = std::filesystem;

// The first three functions stay blocked on one latch, so the queue is checked while it is full
// and a fourth id has to wait. Starting more than three at once or out of turn would show up in
// what was recorded.
TEST(VideoQueue, RunsThreeAtOnceInTheirOrder) {
    std::mutex lock;
    std::vector<std::string> begun;
    // Declared before the queue and so destroyed after it, since the running functions use these
    // latches by reference.
    std::latch three(3), go(1), four(4);
    VideoQueue queue;
    for (const char* id : {"a", "b", "c", "d"}) {
        queue.run(*queue.try_take(id), [&](JobPlace place) {
            {
                const std::lock_guard guard(lock);
                begun.push_back(place.id());
                // Only the first three may count down. The fourth function gets here later, and
                // counting a latch below zero is undefined behaviour.
                if (begun.size() < 4) three.count_down();
            }
            go.wait();
            // Released before the count-down, so that once the last latch opens each place is free
            // again and taking "a" below finds it so.
            place.release();
            four.count_down();
        });
    }
    three.wait();
    // An id is taken from the moment its place is handed out, not from when its function begins.
    EXPECT_TRUE(queue.is_taken("d"));
    EXPECT_FALSE(queue.try_take("d"));  // it is waiting for its turn
    {
        const std::lock_guard guard(lock);
        EXPECT_EQ(begun.size(), 3u);
    }
    go.count_down();
    four.wait();
    EXPECT_EQ(begun.back(), "d");
    EXPECT_TRUE(queue.take("a"));
}

TEST(VideoQueue, NothingWaitsForDownloads) {
    // The latch for the downloads opens only after the other job has finished. If that job had to
    // queue behind them, the test would hang instead of passing.
    std::latch go(1), done(1), all(4);
    VideoQueue queue;
    const auto wait = [&](JobPlace) {
        go.wait();
        all.count_down();
    };
    for (const char* id : {"a", "b", "c", "d"}) {
        // Checked with zero, one, two and three downloads started, and none of them waits. Only
        // the fourth does.
        EXPECT_FALSE(queue.has_waiting(VideoWork::Download));
        queue.run(*queue.try_take(id), wait, VideoWork::Download);
    }
    EXPECT_TRUE(queue.has_waiting(VideoWork::Download));
    queue.run(*queue.try_take("file"), [&](JobPlace) { done.count_down(); });
    done.wait();
    go.count_down();
    all.wait();
}

TEST(VideoQueue, ClosesForThoseWhoWaitAndSurvivesAThrow) {
    VideoQueue queue;
    queue.run(*queue.try_take("a"), [](JobPlace) { throw std::bad_alloc(); });
    // Waits until "a" is free, so getting a place here shows that the exception gave the first one
    // back. It is then held to the end, which leaves closing the queue as the only way out for the
    // thread below.
    auto place = queue.take("a");
    ASSERT_TRUE(place);
    std::thread waiting([&] { EXPECT_FALSE(queue.take("a")); });
    queue.close();
    waiting.join();
    EXPECT_FALSE(queue.try_take("b"));
}

// " #Tag " becomes "Tag" and "##tag" becomes "tag". The next "tag" is a duplicate, and nothing is
// left of "# ". Case counts, so two tags remain. Of 31 different tags, 30 are kept.
TEST(VideoTags, AreKeptOnceWithoutTheirMarks) {
    EXPECT_THAT(normalize_video_tags({" #Tag ", "##tag", "tag", "# "}), ElementsAre("Tag", "tag"));
    std::vector<std::string> many;
    for (int i = 0; i < 31; ++i) many.push_back(std::to_string(i));
    EXPECT_EQ(normalize_video_tags(many).size(), 30u);
}

struct Library : testing::Test {
    AgentHome home{"[]"};
    Database database = *open_main_db();
    App app;

    // Runs before the members are destroyed, so the queue closes while the app, the database and
    // the home folder still exist.
    ~Library() override { video_queue(app).close(); }

    fs::path add_folder(const std::string& id, std::string_view meta) {
        const fs::path folder = home.folder / "data/videos" / id;
        fs::create_directories(folder / "frames");
        EXPECT_TRUE(write_file(folder / "meta.json", meta));
        return folder;
    }
    // Lists the jobs anew on each call, which also takes in new folders from the disk. An unknown
    // id gives a default entry, whose id is empty.
    VideoJobEntry entry(const std::string& id) {
        const auto entries = list_video_jobs(app);
        EXPECT_TRUE(entries) << entries.error();
        const auto at = std::ranges::find(*entries, id, &VideoJobEntry::id);
        return at == entries->end() ? VideoJobEntry() : *at;
    }
};

TEST_F(Library, TakesInFoldersFromElsewhere) {
    const fs::path original = add_folder("v1", R"({"created_at": 5, "source": "a.mp4", "title": "제목"})");
    const char* result = R"({"id": "v1", "dir": "/gone", "title": "영상", "created_at": 99,
                             "transcript": [{"start": 0, "end": 1, "text": "안녕"}]})";
    ASSERT_TRUE(write_file(original / "result.json", result));
    EXPECT_EQ(entry("v1").title, "영상");
    // A copied folder becomes a job of its own.
    fs::copy(original, original.parent_path() / "copy", fs::copy_options::recursive);
    // The time comes from meta.json (5), not from result.json (99), while the title above came
    // from result.json. The id and "dir" follow the folder's real name and place, not what the
    // copied result says.
    EXPECT_EQ(entry("copy").created_at, 5);
    const auto copied = load_video_job(database, "copy");
    EXPECT_EQ(text_at(**copied, {"dir"}), original.parent_path() / "copy");
    EXPECT_EQ(list_at(**load_video_job(database, "v1"), {"transcript"}).size(), 1u);

    ASSERT_TRUE(write_file(add_folder("v2", "{}") / "status.json", R"({"error": "망가짐"})"));
    EXPECT_EQ(entry("v2").error, "망가짐");
    // Valid JSON that isn't an object counts as no result.
    ASSERT_TRUE(write_file(add_folder("v3", "{}") / "result.json", "[1]"));
    EXPECT_EQ(entry("v3").error, "결과가 없어요");
    ASSERT_TRUE(write_file(add_folder("v5", "{}") / "result.json", R"({"title": "이름 없는"})"));
    EXPECT_EQ(entry("v5").title, "이름 없는");
    // A job that is just being created isn't imported.
    const auto place = video_queue(app).try_take("v4");
    add_folder("v4", "{}");
    EXPECT_EQ(entry("v4").id, "");
}

TEST_F(Library, WorkThatNobodyDoesHasFailed) {
    // Called before the rows exist, so v1 is still unfinished when it is listed and nobody holds
    // its place.
    ASSERT_TRUE(recover_video_jobs(app, database));
    for (const char* id : {"v1", "v2", "v3"})
        ASSERT_TRUE(insert_video_job_row(database, {.id = id, .source = "a.mp4", .dir = "/a"}));
    ASSERT_TRUE(finish_video_job(database, "v3", {}, 1));
    ASSERT_TRUE(put_video_enrich_data(database, "v3", knowledge("recipe"), JsonValue::Object()));
    ASSERT_TRUE(set_video_enrich_state(database, "v3", {.state = "running"}, 1));
    // Must stay in a variable: v2 counts as being worked on only while its place is held.
    const auto place = video_queue(app).try_take("v2");
    EXPECT_EQ(entry("v1").error, "앱이 꺼져서 분석이 멈췄어요. 다시 시작해 주세요");
    EXPECT_FALSE(entry("v2").done);
    EXPECT_EQ(entry("v3").enrich_state, "error");
    // The failed run doesn't discard the data that was stored earlier.
    EXPECT_TRUE(json_at(*load_video_enrich(database, "v3"), {"data"}).find("recipe"));
}

// A folder that was copied here can have any name.
TEST_F(Library, AnIdThatNamesNoFolderWritesNothing) {
    // Inserted before the recovery, which then finds an unfinished job to deal with.
    ASSERT_TRUE(insert_video_job_row(database, {.id = "my-film", .source = "a.mp4", .dir = "/a"}));
    ASSERT_TRUE(recover_video_jobs(app, database));
    ASSERT_TRUE(video_queue(app).take("my-film"));  // waits until it is over
    EXPECT_EQ(entry("my-film").error, "잘못된 작업이에요");
    // A relative name, because an empty folder path would put the file into the current directory.
    EXPECT_FALSE(fs::exists("status.json"));
}

}  // namespace
}  // namespace app
