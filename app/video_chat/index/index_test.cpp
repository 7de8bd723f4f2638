// Tests everything from learned videos to the answers for a question, with stand-ins for packages and the
// model.
#include "base/json/member.h"
#include "command/ask.h"
#include "video_chat/commands.h"
#include "video_chat/index/chunk_index.h"
#include "video_chat/test_learned_video.h"
#include "video_store/enrich_data.h"
#include "video_store/test_videos.h"
#include "video_tools/python/test_python_tools.h"

namespace app {
namespace {

using namespace stage;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;

// Runs the video chat commands on a test database. add_video creates a video that is ready to be
// built, while learn replaces the dataset of an existing one and leaves the index for the next
// build to update.
class LocalIndex : public TestVideos {
  protected:
    App app;

    std::string ask(std::string name, std::string args = "{}") {
        return ask_command(app, video_chat_commands, std::move(name), std::move(args));
    }
    void learn(const std::string& id, std::string_view dataset) {
        ASSERT_TRUE(put_video_enrich_data(database, id, knowledge("dataset"), parse_json(dataset).value()));
    }
    void add_video(const std::string& id, std::string_view dataset) {
        add_learned_video(database, id, {}, parse_json(dataset).value());
    }
    // Returns "video chunk" for each result.
    std::vector<std::string> find(const std::string& args) {
        std::vector<std::string> found;
        const JsonValue hits = parse_json(ask("video_local_search", args)).value();
        for (const JsonValue& hit : list_at(hits, {}))
            found.push_back(std::string(text_at(hit, {"video"})) + " " +
                            std::string(text_at(hit, {"chunk"})));
        return found;
    }
};

TEST_F(LocalIndex, FindsWhatVideosTeach) {
    const char* none = R"(refused "로컬 벡터 도구가 아직 없어요. 먼저 설치해 주세요")";
    EXPECT_EQ(ask("video_local_build"), none);
    EXPECT_EQ(ask("video_local_search", R"({"query": "a"})"), none);
    make_python_tools_ready();
    EXPECT_EQ(ask("video_local_status"),
              R"({"ready":true,"videos":0,"chunks":0,"bytes":0,"model":"BAAI/bge-m3"})");
    EXPECT_EQ(ask("video_local_search", R"({"query": "셔츠"})"), "[]");

    add_video("v1", R"({"title": "찌개", "summary": "찌개 요약", "facts": [
        {"about": "김치", "text": "신김치는 설탕으로 신맛을 잡는다"}, {"about": "두부", "text": "두부는 마지막에 넣는다"}]})");
    add_video("v2", R"({"title": "셔츠", "summary": "셔츠 요약", "facts": [
        {"about": "옥스퍼드", "text": "옥스퍼드 셔츠는 두껍다"}]})");
    add_job("new");
    std::vector<std::string> told;
    app.events.listen("video-local-progress", [&](const std::string& label) { told.push_back(label); });
    // v1 has a summary and two facts, v2 a summary and one fact, which makes 5 texts. The repeated
    // v1 counts once, and the video without a finished analysis is listed in `errors` without
    // stopping the others.
    EXPECT_EQ(
        ask("video_local_build", R"({"ids": ["v1", "v2", "new", "v1"]})"),
        R"({"videos":2,"embedded":5,"removed":0,"errors":[{"id":"new","error":"분석이 끝나지 않은 영상이에요"}]})");
    // Five texts fit into one group, so there is one label before it and one at the end.
    EXPECT_THAT(told, ElementsAre(R"({"label":"글을 벡터로 바꾸는 중 0/5"})",
                                  R"({"label":"영상 2개 · 새 벡터 5개"})"));
    EXPECT_EQ(find(R"({"query": " 두부를 언제 넣나요 "})").front(), "v1 f1");
    EXPECT_EQ(find(R"({"query": "셔츠", "kind": "summary"})").front(), "v2 summary");
    EXPECT_THAT(find(R"({"query": "셔츠", "domain": "food"})"), IsEmpty());
    EXPECT_EQ(ask("video_local_search", R"({"query": " "})"), "[]");
    // An invalid ID refuses the whole build instead of being listed in `errors`.
    EXPECT_EQ(ask("video_local_build", R"({"ids": ["../v1"]})"), R"(refused "잘못된 작업이에요")");

    // Only changed texts are sent to the model, and questions find them immediately.
    learn("v1", R"({"title": "찌개", "summary": "찌개 요약", "facts": [
        {"about": "김치", "text": "묵은지는 헹궈서 쓴다"}]})");
    // The summary is unchanged, f0 has a new text and f1 is gone, which makes one new vector and
    // one removal. The old text of f0 doesn't count as removed.
    EXPECT_EQ(ask("video_local_build", R"({"ids": ["v1"]})"),
              R"({"videos":1,"embedded":1,"removed":1,"errors":[]})");
    EXPECT_EQ(find(R"({"query": "묵은지"})").front(), "v1 f0");
    // A search by meaning has no lower limit for the score, so it returns all chunks that are
    // left, two from each video.
    EXPECT_EQ(find(R"({"query": "두부"})").size(), 4u);
    // Nothing calls forget_indexed_video here, so the next search has to notice from the database
    // that v1 is gone. The summary and the fact of v2 remain.
    ASSERT_TRUE(database.query("DELETE FROM video_jobs WHERE id = 'v1'"));
    EXPECT_EQ(find(R"({"query": "묵은지"})").size(), 2u);
}

TEST_F(LocalIndex, IsCompletedAfterABuildThatBrokeOff) {
    make_python_tools_ready();
    // The text "exit" is what makes the vector tool fail in this test.
    add_video("v1", R"({"title": "a", "summary": "b", "facts": [{"about": "", "text": "exit"}]})");
    EXPECT_THAT(ask("video_local_build"), HasSubstr("글을 벡터로 바꾸지 못했어요"));
    // The summary and the fact were in the same group, so neither was stored, and the video got no
    // row.
    EXPECT_THAT(ask("video_local_status"), HasSubstr(R"("videos":0,"chunks":0)"));
    learn("v1", R"({"title": "a", "summary": "b", "facts": [{"about": "", "text": "c"}]})");
    // Both texts are sent, because the failed run left no hash for the unchanged summary either.
    EXPECT_THAT(ask("video_local_build", R"({"ids": ["v1"]})"), HasSubstr(R"("videos":1,"embedded":2)"));
}

TEST_F(LocalIndex, FindsWhatIsWrittenAlike) {
    make_python_tools_ready();
    add_video("v1", R"({"title": "드론 촬영", "summary": "a", "facts": [
        {"about": "바람", "text": "초속 8m를 넘으면 띄우지 않는다"}, {"about": "모델", "text": "MX-750이 조용하다"}]})");
    add_video("v2", R"({"title": "집밥", "summary": "b", "facts": [
        {"about": "떡볶이", "text": "고춧가루를 두 번 넣는다"}, {"about": "김치찌개", "text": "오래 끓인다"}]})");
    EXPECT_THAT(ask("video_local_build"), HasSubstr(R"("embedded":6)"));
    using Questions = std::vector<std::pair<const char*, const char*>>;
    const auto expect_answers = [&](const Questions& questions) {
        for (const auto& [question, answer] : questions) {
            // The meaning is an empty vector, since only the first hit by spelling is checked
            // here.
            const auto found = find_chunks(database, {}, question, 1)->alike;
            EXPECT_EQ(found.empty() ? "" : found[0].video + " " + found[0].chunk, answer) << question;
        }
    };
    // Many questions spell a word differently from the text: `mx750` has to find `MX-750`, and
    // `고추가루` has to find `고춧가루`. `드론` occurs only in the title of v1, so titles must count too.
    // The last three match no text and must find nothing.
    expect_answers({{"바람 불면 띄워도 되나요", "v1 f0"},
                    {"mx750", "v1 f1"},
                    {"드론", "v1 summary"},
                    {"고추가루", "v2 f0"},
                    {"떡뽁이에 뭐 넣어요", "v2 f0"},
                    {"김치찌게 끓일 때", "v2 f1"},
                    {"turntable", ""},
                    {"", ""},
                    {"😀 ?!", ""}});
    learn("v1",
          R"({"title": "셔츠", "summary": "a", "facts": [{"about": "다림질", "text": "덜 말랐을 때"}]})");
    EXPECT_THAT(ask("video_local_build", R"({"ids": ["v1"]})"), HasSubstr(R"("videos":1)"));
    // Words from v1's earlier texts must no longer be found, while v2, which was loaded in the
    // same group, must still lead to the right chunk.
    expect_answers({{"다리미질", "v1 f0"}, {"mx750", ""}, {"드론", ""}, {"고추가루", "v2 f0"}});
}

TEST_F(LocalIndex, RanksChunksInTheirOrder) {
    // Over the length they share with {1, 1}, the products are 0.5 for a and d, 0.9 for c and 0
    // for e, while b gives NaN. The lengths differ to show that such rows don't break the ranking.
    const std::vector<std::pair<const char*, Vector>> chunks = {
        {"a", {0.5f, 0}}, {"b", {std::nanf(""), 0}}, {"c", {0.9f, 0, 7}}, {"d", {0.5f}}, {"e", {}}};
    add_job("v1");
    // A search only sees videos that have a row in `local_videos`, so one is written by hand in
    // place of a build.
    ASSERT_TRUE(
        database.run("INSERT INTO local_videos (job_id, model, dims, chunks, built_at) VALUES "
                     "('v1', '', 2, 5, 1)"));
    for (const auto& [id, vector] : chunks) {
        ASSERT_TRUE(
            database.query("INSERT INTO local_chunks (job_id, chunk_id, kind, text, hash, vec) "
                           "VALUES ('v1', ?1, 'fact', '', '', ?2)",
                           {id, SqlBlob{vector_bytes(vector)}}));
    }
    std::string order;
    const auto near = find_near_chunks(database, {1, 1}, 9);
    for (const LocalChunk& chunk : near.value()) order += chunk.chunk;
    // Equal scores keep the order of the rows, so a comes before d. The zero of the empty vector
    // still ranks, and NaN goes last.
    EXPECT_EQ(order, "cadeb");
    EXPECT_EQ(find_near_chunks(database, {1, 1}, 2)->size(), 2u);
    const std::set<std::string> others = {"v2"};
    EXPECT_THAT(find_near_chunks(database, {1, 1}, 2, {.videos = &others}).value(), IsEmpty());
    EXPECT_EQ(list_video_chunks(database, "v1")->size(), 5u);
}

}  // namespace
}  // namespace app
