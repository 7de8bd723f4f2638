/*
 * Checks what the job list shows after jobs, usage rows and learned data were written, and which
 * job is found for a source address. The tests write to the fixture's database, mostly through the
 * functions the program itself uses, and then query the list again. Rows of learned data are kept
 * in memory between queries, so a test that writes to video_enrich directly, after the list was
 * read, must call forget_video_marks before it looks again.
 */
#include "video_store/library/job_list.h"

#include "base/json/member.h"
#include "video_store/enrich_data.h"
#include "video_store/library/marks.h"
#include "video_store/test_videos.h"

namespace app {
namespace {

using namespace stage;
using testing::ElementsAre;

class JobList : public TestVideos {
  protected:
    // Returns the error's text in place of the JSON, so a test can compare either outcome as one
    // string.
    std::string list() {
        const auto jobs = query_video_job_list(database);
        if (!jobs) return jobs.error();
        JsonWriter out;
        write_json(out, *jobs);
        return out.take();
    }
    // Replaces all members, so nothing from an earlier call remains unless the new text repeats
    // it. The text must be a JSON object, since the result is dereferenced unchecked. A failed
    // assertion leaves only this helper, and the test goes on.
    void learn(const std::string& id, std::string_view data) {
        ASSERT_TRUE(change_video_enrich_data(database, id, [&](VideoData learned) -> VideoAnswer<void> {
            learned.members = *parse_json(data).value().get<JsonValue::Object>();
            return {};
        }));
    }
};

// A job without learned data must keep the entry's defaults. Here -1 means unknown for "ad",
// "likes" and "comment_count", which keeps it apart from a real 0 or false. Comparing the whole
// text also fixes the names and order of the members.
TEST_F(JobList, NamesEveryJobWithDefaults) {
    EXPECT_EQ(list(), "[]");
    add_job("v1", "a.mp4", 1);
    EXPECT_EQ(
        list(),
        R"([{"id":"v1","title":"a.mp4","created_at":1,"done":false,"error":null,"label":"준비하는 중",)"
        R"("step":"download","item_count":0,"enrich_state":"idle","enrich_label":"","channel":"","source":"a.mp4",)"
        R"("category":"","cost":0.0,"tokens":0,"domain":"auto","user_tags":[],"vector_count":0,"vector_at":0,)"
        R"("vector_v":1,"ad":-1,"ad_checked":false,"ad_by":"","comments_at":0,"likes":-1,"comment_count":-1,)"
        R"("comments_v":1,"dataset_key":"","vectors_key":"","neutral_title":"","polished":false,)"
        R"("marked":false,"local_at":0,"final_changed_at":0,"replaced":false,"lacks_steps":false,"thumb":"","channel_key":""}])");
}

TEST_F(JobList, ShowsWhatWasLearnedSinceTheLastLook) {
    add_job("v1", "a.mp4", 1);
    add_job("v2", "b.mp4", 2);
    // The two calls add up to 0.5 + 1 = 1.5 in cost and 2 + 3 + 1 + 0 = 6 tokens, so cache writes
    // count too. Both items lie in moment 0 and are still counted as 2.
    ASSERT_TRUE(database.run(R"(
        INSERT INTO claude_calls (job_id, input, cache_write, cost) VALUES ('v1', 2, 3, 0.5), ('v1', 1, 0, 1);
        INSERT INTO video_items (job_id, moment_idx) VALUES ('v1', 0), ('v1', 0);)"));
    // The empty final category must give way to the dataset's "IT". Version 1 is below 2, so the
    // entry isn't polished.
    learn("v1",
          R"({"dataset":{"category":"IT","ad":true,"title":"t"},"final":{"category":"","v":1,"at":9}})");
    auto jobs = query_video_job_list(database).value();
    // The newest job comes first, so v1 is at index 1.
    EXPECT_EQ(jobs[0].id, "v2");
    const VideoJobEntry first = jobs[1];
    EXPECT_EQ(first.category, "IT");
    EXPECT_EQ(first.neutral_title, "t");
    EXPECT_EQ(first.ad, 1);
    EXPECT_FALSE(first.ad_checked || first.polished || first.marked);
    // The data says 9, so a later time can only come from the "changed_at" that the write itself
    // added.
    const int64_t learned_at = first.final_changed_at;
    EXPECT_GT(learned_at, 9);
    EXPECT_EQ(first.cost, 1.5);
    EXPECT_EQ(first.tokens, 6);
    EXPECT_EQ(first.item_count, 2);

    // The dataset is gone now, so each value must come from its own member. "paid" is false, but
    // its mere presence makes the ad checked.
    learn("v1", R"({"final":{"category":"요리","v":2,"at":9},"comments":{"at":7,"likes":3},"skips":{"v":1},
                    "ad":{"value":false,"paid":false}})");
    const VideoJobEntry second = query_video_job_list(database).value()[1];
    EXPECT_EQ(second.category, "요리");
    EXPECT_EQ(second.ad, 0);
    EXPECT_TRUE(second.ad_checked && second.polished && second.marked);
    // Two quick writes may get the same time, so equality is allowed.
    EXPECT_GE(second.final_changed_at, learned_at);
    EXPECT_EQ(second.likes, 3);
}

TEST_F(JobList, MarksVideosWhoseNotesTellOfFailures) {
    add_job("v1");
    // Sets the notes of both sources on every call, so no failure carries over from the call
    // before. The update needs no condition, as there is only one job.
    const auto lacks_steps = [&](std::string_view of_analysis, std::string_view of_learning) {
        EXPECT_TRUE(database.query("UPDATE video_jobs SET notes = ?1", {std::string(of_analysis)}));
        learn("v1", of_learning);
        return query_video_job_list(database).value()[0].lacks_steps;
    };
    // Notes that merely inform, such as a video without sound, don't count as failures.
    EXPECT_FALSE(lacks_steps(R"(["소리 트랙이 없는 영상"])", R"({"notes":["용어 3개를 사전에 넣었어요"]})"));
    EXPECT_TRUE(lacks_steps(R"(["음성 인식 모델이 없어서 음성 인식을 건너뛰었어요"])", "{}"));
    EXPECT_TRUE(lacks_steps("[]", R"({"notes":["상품 보강 실패: 왜"]})"));
    // Notes of the wrong kind are turned into the text "2", which tells of no failure, instead of
    // breaking the list.
    EXPECT_FALSE(lacks_steps("[]", R"({"notes":2})"));
}

// Anything made from a video before its last change is out of date.
TEST_F(JobList, TellsWhenWhatAVideoTeachesHasChanged) {
    add_job("v1");
    const auto changed_at = [&] { return query_video_job_list(database).value()[0].final_changed_at; };
    // Writes the row directly so that no "changed_at" is added. The kept row must then be dropped
    // by hand, or changed_at would return the old time.
    const auto write = [&](std::string_view data) {
        ASSERT_TRUE(database.query("INSERT OR REPLACE INTO video_enrich (job_id, data) VALUES ('v1', ?1)",
                                   {std::string(data)}));
        forget_video_marks("v1");
    };
    // Tests each time separately, as earlier versions stored them.
    write(R"({"final":{"at":7}})");
    EXPECT_EQ(changed_at(), 7);
    write(R"({"final":{"at":7},"comments":{"at":9}})");
    EXPECT_EQ(changed_at(), 9);
    // The program's own notes aren't knowledge.
    ASSERT_TRUE(put_video_enrich_data(database, "v1", own_keys.upload, JsonValue::Object{{"count", 3}}));
    EXPECT_EQ(changed_at(), 9);
    ASSERT_TRUE(correct_video_record(database, "v1", "motion", JsonValue::Object{{"title", "새로"}}));
    EXPECT_GT(changed_at(), 9);
}

// The text "{" is read as an empty object, while the state is a column of its own and still shows.
// Valid JSON with 1.5 where an integer belongs makes the whole list fail, not just this entry.
TEST_F(JobList, ReadsBrokenDataAsNoneButRefusesWrongKinds) {
    add_job("v1");
    ASSERT_TRUE(database.run("INSERT INTO video_enrich (job_id, data, state) VALUES ('v1', '{', 'done')"));
    EXPECT_EQ(query_video_job_list(database).value()[0].enrich_state, "done");
    learn("v1", R"({"vector":{"at":1.5}})");
    EXPECT_THAT(list(), testing::StartsWith("DB 오류: "));
}

TEST_F(JobList, KnowsTheSameVideoByAnyAddress) {
    add_job("v1", "https://youtu.be/abcdefghijk?si=x", 1);
    add_job("v2", "https://www.youtube.com/watch?v=abcdefghijk", 2);
    add_job("v3", "https://example.com/a", 3);
    const auto find = [&](std::string_view address) { return find_job_of_source(database, address).value(); };
    // The three forms of the address share one video ID, and the newer of the two jobs is
    // returned.
    EXPECT_EQ(find("https://www.youtube.com/shorts/abcdefghijk"), "v2");
    EXPECT_EQ(find("https://example.com/a"), "v3");
    EXPECT_EQ(find("https://example.com/b"), std::nullopt);
    // If a file was written since, its video isn't known yet.
    EXPECT_EQ(find_job_of_source(database, "https://example.com/a", 3).value(), "v3");
    // The job was created at 3, so it counts for a file written at 3 but not for one written at 4.
    EXPECT_EQ(find_job_of_source(database, "https://example.com/a", 4).value(), std::nullopt);

    // Jobs that ended with an error are no longer found by their address.
    for (const char* id : {"v1", "v2", "v3"}) ASSERT_TRUE(finish_video_job(database, id, "끊겼어요", 4));
    EXPECT_EQ(find("https://example.com/a"), std::nullopt);
    std::vector<std::string> replaced;
    const auto jobs = query_video_job_list(database).value();
    for (const VideoJobEntry& job : jobs) {
        if (job.replaced) replaced.push_back(job.id);
    }
    // v2 is a newer job for the same video as v1, which marks v1 as replaced although both failed.
    // v3 shares its video with none.
    EXPECT_THAT(replaced, ElementsAre("v1"));
}

}  // namespace
}  // namespace app
