// Tests the tasks that agents give to the editor's own AI, and their effect on the open scene.
#include "agents/test_agents.h"
#include "base/json/member.h"
#include "base/message.h"
#include "command/command.h"
#include "editor_mcp/call.h"
#include "editor_mcp/state.h"
#include "editor_projects/modules.h"
#include "editor_projects/projects.h"
#include "video_store/job_rows.h"
#include "video_store/jobs.h"

namespace app {
namespace {

using namespace stage;
using testing::ElementsAre;
using testing::HasSubstr;

constexpr std::string_view clips =
    R"([{"id":"a","module_id":"m","kind":"ui-component","layer":2,"start_frame":0,"end_frame":9,"look":1},
        {"id":"b","module_id":"m","kind":"ui-component","layer":2,"start_frame":9,"end_frame":20}])";

class EditorAgent : public testing::Test {
  protected:
    EditorAgent() {
        app.events.listen("editor-mcp://state-pushed",
                          [this](const std::string& json) { pushed.push_back(*parse_json(json)); });
        JsonValue scene = blank_composition();
        (*scene.get<JsonValue::Object>())["tracks"] = *parse_json(clips);
        sync_editor_state(*editor_mcp_state(app),
                          JsonValue::Object{{"active_job_id", "p"}, {"composition", scene}});
        editor_mcp_state(app)->frontend_connected = false;  // so that no page is asked to try out modules
    }
    void answers(std::string_view answer) {
        home.play(fill(
            R"([{"program":"claude","arguments":["auth"],"steps":[{"print":{"loggedIn":true}}]},
                {"program":"claude","steps":[{"print":{"structured_output":{},"usage":{}}}]}])",
            answer));
    }
    std::string call(std::string_view args) {
        const auto reply = editor_mcp_call_tool(app, "ai_invoke_editor_agent", *parse_json(args), {});
        return reply ? reply->summary : reply.error();
    }
    const JsonValue& clip(size_t at) { return list_at(*editor_mcp_state(app)->composition, {"tracks"})[at]; }

    AgentHome home{"[]"};
    App app;
    std::vector<JsonValue> pushed;
};

}  // namespace

TEST_F(EditorAgent, SaysWhatIsMissing) {
    const std::pair<std::string_view, std::string_view> cases[] = {
        {"{}", "알 수 없는 ai_invoke_editor_agent task: "},
        {R"({"task":"patch_scene","instruction":" "})",
         "patch_scene 실행 시 instruction 지시문이 필요합니다"},
        {R"({"task":"patch_node","instruction":"x"})", "대상 track_id 를 지정해 주세요"},
        {R"({"task":"patch_node","instruction":"x","track_id":""})", "노드 '' 를 찾지 못했어요"},
        {R"({"task":"generate_from_video","job_id":"none"})", "분석 결과가 없는 영상이에요"},
        {R"({"task":"edit_module_code","instruction":"x","module_id":"?"})", "없는 모듈이에요: ?"},
        {R"({"task":"edit_module_code","instruction":"x","format":"html","pane":"CSS"})",
         "없는 칸이에요: CSS. 쓸 수 있는 칸: html, css, js"},
        {R"({"task":"edit_module_code","instruction":"x"})",
         "고칠 코드가 없어요. module_id 나 code 를 적어 주세요"},
    };
    for (const auto& [args, fault] : cases) EXPECT_THAT(call(args), testing::StartsWith(fault));
}

TEST_F(EditorAgent, ChangesAClipOrTheScene) {
    answers(R"({"patched_node":{"id":"x","label":"크게"}})");
    EXPECT_EQ(call(R"({"task":"patch_node","instruction":"크게","track_id":"a"})"), "AI 노드 패치 완료 (a)");
    EXPECT_EQ(text_at(clip(0), {"label"}), "크게");
    EXPECT_EQ(whole_at(clip(0), {"look"}), 1);
    EXPECT_EQ(editor_mcp_state(app)->view.selected_track_id, "a");
    ASSERT_EQ(pushed.size(), 1);
    EXPECT_EQ(text_at(pushed[0], {"reason"}), "클립 수정");

    answers(R"({"title":"new","tracks":[{"id":"b"}]})");
    EXPECT_EQ(call(R"({"task":"patch_scene","instruction":"a 를 빼"})"), "AI 마스터 씬 JSON 변환 완료");
    EXPECT_EQ(text_at(clip(0), {"id"}), "b");
    EXPECT_EQ(text_at(**load_foundry_composition("p"), {"title"}), "new");

    answers(R"("다 했습니다")");
    EXPECT_THAT(call(R"({"task":"patch_scene","instruction":"x"})"), HasSubstr("AI"));
    EXPECT_EQ(pushed.size(), 2);
}

TEST_F(EditorAgent, GoesToTheFilmThatItMakesOfAVideo) {
    Database database = *open_main_db();
    ASSERT_TRUE(store_video_result(database, *parse_json(R"({"id":"v1","title":"t"})")));
    ASSERT_TRUE(finish_video_job(database, "v1", std::nullopt, 9));
    answers(R"({"title":"film","tracks":[{"id":"n","module_id":"m","kind":"camera"}]})");
    const std::string_view args = R"({"task":"generate_from_video","job_id":" v1 "})";
    EXPECT_EQ(call(args), "AI 영상 자동 조립 완료 (v1)");
    EXPECT_EQ(editor_mcp_state(app)->view.active_job_id, "v1");
    EXPECT_EQ(text_at(clip(0), {"id"}), "n");
    EXPECT_TRUE(flag_at(pushed.back(), {"seek"}));
    call(args);
    EXPECT_FALSE(flag_at(pushed.back(), {"seek"}));
    EXPECT_EQ(text_at(pushed.back(), {"reason"}), "영상으로 씬 짜기");
}

TEST_F(EditorAgent, MakesModulesAndCode) {
    answers(R"({"id":"glow","kind":"camera","title":"T","format":"js","code_js":"return params.size",
                "params_schema":[{"key":"size","label":"s","field_type":"number","default_value":"1"}],
                "motion_channels":[{"key":"size","group":"g","points":[{"time":0,"value":"1","ease":"linear"},{"time":1,"value":"2","ease":"hold"}]}]})");
    EXPECT_EQ(call(R"({"task":"synthesize_module","instruction":"빛"})"), "AI 신규 모듈 합성 (glow)");
    ASSERT_EQ(pushed.size(), 1);
    EXPECT_EQ(text_at(clip(2), {"kind"}), "camera");
    call(R"({"task":"synthesize_module","instruction":"빛","attach_to_scene":false})");
    EXPECT_EQ(pushed.size(), 1);
    EXPECT_EQ(load_foundry_modules()->size(), 2);

    answers(R"({"summary":"s","code":"B"})");
    EXPECT_EQ(
        call(R"({"task":"edit_module_code","instruction":"x","code":"a\nb","to_line":2,"from_line":-1})"),
        "AI 모듈 코드 고치기 (초안)");
    EXPECT_THAT(json_text(home.runs().back()), HasSubstr("2~2번째 줄만"));
}

}  // namespace app
