/*
 * Checks storing, loading and reporting against a test database. One sample with missing and wrong
 * members goes through a whole round, so the expected JSON shows what each kind of column makes of
 * them. Other tests cover which IDs get a folder, which columns survive a new result, and the
 * exact text sent to pages.
 */
#include "video_store/jobs.h"

#include <limits>

#include "base/json/member.h"
#include "video_store/test_videos.h"

namespace app {
namespace {

using namespace stage;

using VideoJobs = TestVideos;

JsonValue json(std::string_view text) {
    return parse_json(text).value();
}

TEST_F(VideoJobs, HaveFoldersOnlyForTheirOwnIds) {
    EXPECT_EQ(video_job_dir("v12aB").value(), folder / "videos/v12aB");
    for (const char* id : {"", "..", "a/b", "a-b", "a_b", "가"}) {
        EXPECT_EQ(video_job_dir(id).error(), "잘못된 작업이에요") << id;
    }
}

// Odd on purpose: a line that is just the number 1, an `error` that isn't text, a `box` that isn't
// a list, and many missing members.
constexpr std::string_view result = R"({
    "id": "v1", "title": "제목", "duration": 12, "frame_count": 12.0, "notes": ["n"], "created_at": 5,
    "transcript": [1, {"start": 1, "end": 2.5, "text": " a "}],
    "moments": [
        {"start": 0, "end": 4, "summary": "s", "mentioned": ["m"], "frames": [], "error": 7, "items": []},
        {"start": 4, "end": 8, "error": "e", "items": [
            {"name": "재킷", "frame_second": 5, "box": [0, 0, 1, 1]}, {"name": "신발", "box": {}}]}]})";

TEST_F(VideoJobs, AreReadAsTheyWereStored) {
    ASSERT_TRUE(store_video_result(database, json(result)));
    // If the old rows stayed, the lists compared below would be longer.
    ASSERT_TRUE(store_video_result(database, json(result)));  // replaces the first one
    // Storing a result doesn't end the job, so it isn't found as a finished one yet.
    EXPECT_EQ(load_video_job(database, "v1").value(), std::nullopt);
    const JsonValue running = load_video_job(database, "v1", JobState::Any).value().value();

    ASSERT_TRUE(finish_video_job(database, "v1", std::nullopt, 9));
    const JsonValue job = load_video_job(database, "v1").value().value();
    // Ending the job changes only what decides whether it is found. `done` and `error` aren't
    // members of the object.
    EXPECT_EQ(job, running);
    EXPECT_EQ(job, json(R"({
        "id": "v1", "source": "", "title": "제목", "channel": "", "webpage_url": "", "duration": 12.0,
        "dir": "", "frames_dir": "", "frame_count": 0, "model": "", "via": "", "notes": ["n"],
        "created_at": 5, "domain": "fashion", "user_tags": [],
        "transcript": [{"start": 0.0, "end": 0.0, "text": ""}, {"start": 1.0, "end": 2.5, "text": " a "}],
        "moments": [
            {"start": 0.0, "end": 4.0, "summary": "s", "mentioned": ["m"], "frames": [], "items": []},
            {"start": 4.0, "end": 8.0, "summary": "", "mentioned": null, "frames": null, "error": "e", "items": [
                {"category": "", "name": "재킷", "brand": "", "color": "", "material": "", "fit": "", "details": "",
                 "evidence": "", "frame_second": 5.0, "confidence": 0.0, "search_query": "", "box": [0, 0, 1, 1]},
                {"category": "", "name": "신발", "brand": "", "color": "", "material": "", "fit": "", "details": "",
                 "evidence": "", "frame_second": 0.0, "confidence": 0.0, "search_query": "", "box": null}]}]})"));

    ASSERT_TRUE(finish_video_job(database, "v1", "실패", 9));
    EXPECT_EQ(load_video_job(database, "v1").value(), std::nullopt);
    EXPECT_EQ(load_video_job(database, "v2", JobState::Any).value(), std::nullopt);
}

TEST_F(VideoJobs, KeepWhatTheirResultDoesNotKnow) {
    add_job("v1", "film.mp4", 3);
    ASSERT_TRUE(set_video_job_domain(database, "v1", "food"));
    ASSERT_TRUE(set_video_job_tags(database, "v1", {"국"}));
    ASSERT_TRUE(store_video_result(database, json(result)));
    // This result has nothing but an ID, so it empties the columns it is responsible for and
    // removes all moments.
    ASSERT_TRUE(store_video_result(database, json(R"({"id":"v1"})")));
    const JsonValue job = load_video_job(database, "v1", JobState::Any).value().value();
    EXPECT_EQ(job.find("created_at")->number(), 3);
    EXPECT_EQ(text_at(job, {"domain"}), "food");
    EXPECT_EQ(*job.find("user_tags"), json(R"(["국"])"));
    // A missing list is stored as the text null, which is valid JSON and is therefore read as
    // null, not as [].
    EXPECT_EQ(*job.find("notes"), JsonValue());
    EXPECT_EQ(*job.find("moments"), json("[]"));

    EXPECT_EQ(store_video_result(database, json(R"({"id":""})")).error(), "결과에 작업 id가 없어요");
    // SQLite keeps text in a number column if it can't convert it. Reading must then fail instead
    // of returning 0.
    ASSERT_TRUE(database.run("UPDATE video_jobs SET frame_count = 'many'"));
    EXPECT_THAT(load_video_job(database, "v1", JobState::Any).error(), testing::StartsWith("DB 오류: "));
}

TEST_F(VideoJobs, TellTheirProgress) {
    App app;
    std::string sent;
    app.events.listen("video-progress", [&](const std::string& json) { sent = json; });
    // JSON can't express infinity, so the ratio arrives as null, just like one that wasn't
    // measured.
    emit_video_progress(app, {.job = "v1",
                              .kind = "analyze",
                              .step = "split",
                              .label = "나누는 중",
                              .ratio = std::numeric_limits<double>::infinity()});
    EXPECT_EQ(sent, R"({"job":"v1","kind":"analyze","step":"split","label":"나누는 중","ratio":null,)"
                    R"("done":false,"error":null})");
}

}  // namespace
}  // namespace app
