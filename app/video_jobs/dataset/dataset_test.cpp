// Tests the final clean-up of videos, and what may leave the library after that.
#include "agents/test_agents.h"
#include "base/json/member.h"
#include "base/message.h"
#include "command/ask.h"
#include "video_jobs/commands.h"
#include "video_jobs/context.h"
#include "video_store/enrich_data.h"
#include "video_store/job_rows.h"
#include "video_store/jobs.h"
#include "video_text/hidden_names.h"

namespace app {
namespace {

using namespace stage;
using testing::AllOf;
using testing::HasSubstr;
using testing::Not;
namespace fs = std::filesystem;

struct Datasets : testing::Test {
    AgentHome home{"[]"};
    Database database = *open_main_db();
    App app;

    ~Datasets() override { video_queue(app).close(); }

    std::string ask(std::string name, std::string args = "{}") {
        return ask_command(app, video_job_commands, std::move(name), std::move(args));
    }
    void add_job(const std::string& id, std::string_view result, std::string_view data) {
        JsonValue job = parse_json(result).value();
        (*job.get<JsonValue::Object>())["id"] = id;
        ASSERT_TRUE(insert_video_job_row(database, {.id = id, .source = "a.mp4", .dir = "/a"}));
        ASSERT_TRUE(store_video_result(database, job));
        ASSERT_TRUE(finish_video_job(database, id, {}, 1));
        ASSERT_TRUE(set_video_job_domain(database, id, "fashion"));
        ASSERT_TRUE(set_video_enrich_state(database, id, {.state = "done"}, 1));
        ASSERT_TRUE(change_video_enrich_data(database, id, [&](VideoData learned) -> VideoAnswer<void> {
            learned.members = *parse_json(data).value().get<JsonValue::Object>();
            return {};
        }));
    }
    JsonValue learned(const std::string& id) {
        return json_at(load_video_enrich(database, id).value(), {"data"});
    }
    // Returns the run of a model whose question contains this text.
    JsonValue run_with(std::string_view part) {
        for (JsonValue& run : home.runs()) {
            if (text_at(run, {"input"}).contains(part)) return std::move(run);
        }
        return {};
    }
};

constexpr const char* facts = R"({"dataset": {"category": "기타", "summary": "요약 {}", "facts": [
    {"about": "면", "text": "옷장TV 말로 두껍다"}, 7, {"about": "값", "text": "할인"}]}, "corrections": [{"idx": 1, "fixed": ""}]})";
constexpr const char* speech = R"({"channel": "옷장TV", "title": "제목", "transcript": [
    {"text": "안녕", "start": 0, "end": 1}, {"text": "면이 두껍다", "start": 1, "end": 2}]})";

TEST_F(Datasets, ArePolishedOnceWithoutNames) {
    add_job("v1", speech, facts);
    add_job("v2", R"({"title": "말 없음"})", R"({"final": {"v": 2}})");  // only its lines are missing
    add_job("v3", speech, "{}");
    add_job("v4", "{}", R"({"final": {"v": 2}})");
    std::vector<std::string> told;  // after each group of three
    app.events.listen("video-final-progress", [&](const std::string& progress) { told.push_back(progress); });
    home.play(R"([{"program": "claude", "asked": "지식 데이터셋에 넣기 전에", "steps": [{"reply":
        {"title": " 옷장TV 데님 관리 ", "summary": "옷장TV가 물에 담근다", "category": "기타", "drop": [1, 1, 3, -1]}}]},
        {"program": "claude", "steps": [{"reply": {"skip": [{"from": 1, "to": 1, "why": "인사 · 잡담"},
        {"from": 0, "to": 1, "why": "개인 이야기"}, {"from": 1, "to": 0, "why": "개인 이야기"}, {"from": 0, "to": 2, "why": "개인 이야기"}]}}]}])");
    EXPECT_EQ(ask("video_final_polish"), R"({"done":3,"dropped":2,"marked":3,"errors":1})");
    EXPECT_EQ(told.size(), 2u);
    EXPECT_EQ(told.back(), R"({"done":3,"total":4})");
    const JsonValue data = learned("v1");
    EXPECT_EQ(text_at(data, {"neutral_title"}), "데님 관리");
    EXPECT_EQ(text_at(data, {"final", "summary"}), "물에 담근다");
    EXPECT_EQ(json_text(json_at(data, {"final", "drop_facts"})), "[1,1]");
    EXPECT_EQ(json_text(json_at(data, {"skips", "ranges"})),
              R"([{"from":0,"to":1,"why":"개인 이야기"},{"from":1,"to":1,"why":"인사 · 잡담"}])");
    EXPECT_EQ(whole_at(learned("v2"), {"skips", "lines"}, -1), 0);
    const JsonValue run = run_with("지식 데이터셋에 넣기 전에");
    EXPECT_THAT(std::string(text_at(run, {"input"})),
                HasSubstr("지금 요약: 요약 {}\n사실:\n0. 면: 옷장TV 말로 두껍다\n1. : \n2. 값: 할인"));
    // Kinds of broadcasts aren't subjects.
    EXPECT_THAT(json_text(run), AllOf(HasSubstr("클래식 › 구두·가죽 소품"), Not(HasSubstr("하울·리뷰"))));

    // Only the failed one is tried again.
    EXPECT_EQ(ask("video_final_polish"), R"({"done":0,"dropped":0,"marked":0,"errors":1})");
    EXPECT_TRUE(home.runs().empty());
}

// Its numbers would refer to different facts.
TEST_F(Datasets, AnAnswerAboutOlderFactsIsDropped) {
    add_job("v1", speech, facts);
    home.play(R"([{"program": "claude", "steps": [{"pause": 700}, {"reply": {"drop": [0]}}]}])");
    std::thread asking([&] { EXPECT_THAT(ask("video_final_polish"), HasSubstr(R"("errors":1)")); });
    while (home.runs().empty()) std::this_thread::sleep_for(std::chrono::milliseconds(10));
    EXPECT_TRUE(
        put_video_enrich_data(database, "v1", knowledge("dataset"), JsonValue::Object{{"summary", "새"}}));
    asking.join();
    EXPECT_EQ(json_at(learned("v1"), {"final"}), JsonValue());
}

TEST_F(Datasets, ShowWhatWouldBeTold) {
    EXPECT_EQ(ask("video_final_preview", R"({"id":"../v1"})"), R"(refused "잘못된 작업이에요")");
    EXPECT_EQ(ask("video_final_preview", R"({"id":"v1"})"), R"(refused "분석이 끝나지 않은 영상이에요")");
    add_job("v1", speech, facts);
    ASSERT_TRUE(
        put_video_enrich_data(database, "v1", knowledge("final"),
                              parse_json(R"({"v": 2, "summary": "진행자 말", "drop_facts": [0]})").value()));
    const JsonValue preview = parse_json(ask("video_final_preview", R"({"id":"v1"})")).value();
    EXPECT_EQ(json_text(json_at(preview, {"dropped"})), R"(["말로 두껍다","할인"])");
    EXPECT_EQ(json_text(json_at(preview, {"warnings"})),
              R"([{"after":" 말\n태그:","before":"기타\n","kind":"방송 말","path":"chunks[0].text",)"
              R"("words":"진행자"},{"after":" 말","before":"","kind":"방송 말",)"
              R"("path":"dataset.summary","words":"진행자"}])");
    EXPECT_TRUE(flag_at(preview, {"polished"}));
    EXPECT_EQ(whole_at(preview, {"chunks"}), 1);
    EXPECT_EQ(text_at(preview, {"title"}), "요약 {}");
    EXPECT_GT(whole_at(preview, {"bytes"}), int64_t(json_text(json_at(preview, {"dataset"})).size()));
}

TEST_F(Datasets, LeaveAsOneFile) {
    add_job("v0", speech, R"({"dataset": null})");
    EXPECT_EQ(ask("video_export"), R"(refused "정리된 영상이 없어요. 먼저 정리를 해 주세요")");
    EXPECT_FALSE(fs::exists(home.folder / "data/exports"));
    add_job(
        "v1", R"({"title": "제목", "webpage_url": "", "source": "a.mp4", "moments": [{}, {"items": [
                      {"brand": "A", "material": "면", "color": "흰색"}, {"brand": "B"}]}]})",
        R"({"dataset": {"title": "t", "summary": "s"}, "items": {"m1i0": {"brand": "", "name": "셔츠", "material": ""}}})");
    const JsonValue file = parse_json(ask("video_export")).value();
    const std::string text = read_file(*file.get<std::string>()).value();
    EXPECT_EQ(std::ranges::count(text, '\n'), 1);
    const JsonValue line = parse_json(text).value();
    const JsonValue* missing = line.find("tags");
    EXPECT_TRUE(missing && *missing == JsonValue());
    EXPECT_EQ(text_at(line, {"source"}), "a.mp4");
    EXPECT_EQ(text_at(line, {"domain_name"}), "패션");
    const JsonValue::Array& items = list_at(line, {"items"});
    ASSERT_EQ(items.size(), 2u);
    EXPECT_EQ(text_at(items[0], {"key"}), "m1i0");
    EXPECT_EQ(text_at(items[0], {"brand"}, "none"), "");
    EXPECT_EQ(text_at(items[0], {"material"}), "면");
    EXPECT_EQ(text_at(items[1], {"brand"}), "B");
    EXPECT_EQ(json_at(items[1], {"status"}), JsonValue());
}

}  // namespace
}  // namespace app
