// Tests videos in the back end's search, with a stand-in for it.
#include "video_jobs/dataset/upload.h"

#include "backend/test_login.h"
#include "base/json/member.h"
#include "command/ask.h"
#include "video_jobs/commands.h"
#include "video_store/enrich_data.h"
#include "video_store/test_videos.h"

namespace app {
namespace {

using namespace stage;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;

struct Upload : TestVideos {
    StandInService service;
    App app;

    Upload() {
        log_in_for_test(app, service);
        for (const char* id : {"v1", "v2"}) {
            add_job(id);
            EXPECT_TRUE(store_video_result(database, JsonValue::Object{{"id", id}, {"channel", "옷장달"}}));
            EXPECT_TRUE(put_video_enrich_data(
                database, id, knowledge("dataset"),
                parse_json(R"({"title": "청바지", "summary": "옷장달의 청바지"})").value()));
        }
        EXPECT_TRUE(finish_video_job(database, "v1", {}, 1));
    }
    // Goes through the command table with JSON text, so the tests cover reading the arguments and
    // writing the answer too.
    std::string ask(std::string name, std::string args) {
        return ask_command(app, video_job_commands, std::move(name), std::move(args));
    }
    // Returns the record of a video's last upload.
    std::string record(const std::string& id) {
        JsonValue stored = json_at(load_video_enrich(database, id).value(), {"data", "vector"});
        // The time differs from run to run and would spoil the comparison. A video without a
        // record gives "null".
        if (auto* members = stored.get<JsonValue::Object>()) members->erase("at");
        return json_text(stored);
    }
};

TEST_F(Upload, IsRecordedWithTheVideo) {
    service.answer("PUT /v1/video-data/videos/v1",
                   {.body = R"({"count": 3, "dataset_key": "d", "vectors_key": 7})"});
    // The unfinished video is listed as an error and doesn't keep the other one from being
    // uploaded.
    EXPECT_EQ(ask("video_vector_sync", R"({"ids": ["v1", "v2"]})"),
              R"({"ok":1,"chunks":3,"errors":[{"id":"v2","error":"분석이 끝나지 않은 영상이에요"}]})");
    const auto asked = service.asked();
    ASSERT_EQ(asked.size(), 1u);
    EXPECT_EQ(asked[0].header("authorization"), "Bearer t");
    const JsonValue sent = parse_json(asked[0].body).value();
    EXPECT_EQ(text_at(sent, {"title"}), "청바지");
    // The stored summary has the channel's name, so it must have been removed while the document
    // was built.
    EXPECT_THAT(asked[0].body, Not(HasSubstr("옷장달")));
    EXPECT_EQ(record("v1"), R"({"count":3,"dataset_key":"d","error":null,"v":6,"vectors_key":7})");
    // The document was refused before any request, so there is no record, not even one of a
    // failure.
    EXPECT_EQ(record("v2"), "null");
    // A video is uploaded by the run that learns from it, before its analysis counts as finished.
    service.answer("PUT /v1/video-data/videos/v2", {.body = "{}"});
    // The same video passes with `JobState::Any`. An answer without a count is read as 0.
    EXPECT_EQ(upload_video(app, "v2", JobState::Any), 0);

    // The service's drive is full, or the login has expired.
    service.answer("PUT /v1/video-data/videos/v1",
                   {.status = 507, .body = R"({"error":{"message":"자리가 없어요"}})"});
    EXPECT_THAT(ask("video_vector_sync", R"({"ids": ["v1"]})"), HasSubstr("자리가 없어요"));
    // The failure has replaced the whole earlier record: version and keys are gone.
    EXPECT_EQ(record("v1"), R"({"count":0,"error":"자리가 없어요"})");
    ASSERT_TRUE(remove_marker(backend_session_marker));
    EXPECT_THAT(ask("video_vector_sync", R"({"ids": ["v1"]})"), HasSubstr("먼저 Mivex에 로그인해 주세요"));
    // Takes out the requests made so far, so that the last check sees just those of the two
    // commands below.
    service.asked();
    // A bad id refuses the command as a whole, and "v1" after it isn't uploaded either.
    EXPECT_EQ(ask("video_vector_sync", R"({"ids": ["../v1", "v1"]})"), R"(refused "잘못된 작업이에요")");
    EXPECT_EQ(ask("video_vector_sync", R"({"ids": []})"), R"({"ok":0,"chunks":0,"errors":[]})");
    EXPECT_THAT(service.requests(), IsEmpty());
}

// Changing the ad mark uploads the video again. The command answers "null" whether that upload
// succeeds, fails or is left out because nobody is logged in.
TEST_F(Upload, FollowsWhatTheUserSays) {
    service.answer("PUT /v1/video-data/videos/v1", {.body = "{}"});
    EXPECT_EQ(ask("video_set_ad", R"({"id": "v1", "ad": true})"), "null");
    EXPECT_THAT(service.asked().at(0).body, HasSubstr(R"("ad":true)"));
    service.answer("PUT /v1/video-data/videos/v1", {.status = 500});
    EXPECT_EQ(ask("video_set_ad", R"({"id": "v1", "ad": false})"), "null");
    ASSERT_TRUE(remove_marker(backend_session_marker));
    service.asked();
    EXPECT_EQ(ask("video_set_ad", R"({"id": "v1", "ad": true})"), "null");
    EXPECT_THAT(service.requests(), IsEmpty());
}

TEST_F(Upload, IsSearched) {
    service.answer("POST /v1/video-data/search", {.body = R"({"data": [{"video": "v1", "score": 0.5}]})"});
    EXPECT_EQ(ask("video_vector_search", R"({"query": " 청바지 ", "domain": "", "kind": " fact "})"),
              R"([{"score":0.5,"video":"v1"}])");
    // The empty domain and the absent category are left out, the query is trimmed and the kind
    // keeps its spaces.
    EXPECT_EQ(service.asked().at(0).body, R"({"kind":" fact ","query":"청바지","top_k":20})");
    // A list at the top has no "data" member, which gives null instead of an error.
    service.answer("POST /v1/video-data/search", {.body = "[]"});
    EXPECT_EQ(ask("video_vector_search", R"({"query": ""})"), "null");
}

}  // namespace
}  // namespace app
