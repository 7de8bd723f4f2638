// Tests questions to the library, with stand-ins for models, agents and the back end.
#include "agents/test_agents.h"
#include "backend/test_login.h"
#include "base/json/member.h"
#include "command/ask.h"
#include "video_chat/commands.h"
#include "video_chat/test_learned_video.h"
#include "video_tools/python/test_python_tools.h"

namespace app {
namespace {

using namespace stage;
using testing::AllOf;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;
using testing::Not;

// Members are built in the order they are declared, so home exists before the database is opened
// and the app is made. Keep that order.
class Questions : public testing::Test {
  protected:
    AgentHome home{"[]"};
    Database database = *open_main_db();
    App app;
    std::vector<std::string> told;

    // Steps and deltas go into the same list in the order they arrive, so a test can compare the
    // whole course of an answer.
    Questions() {
        for (const char* event : {"video-chat-step", "video-chat-delta"}) {
            app.events.listen(event, [&](const std::string& json) {
                told.emplace_back(text_at(parse_json(json).value(), {"text"}));
            });
        }
    }
    std::string ask(const std::string& args) {
        return ask_command(app, video_chat_commands, "video_chat", args);
    }
    void add_video(const std::string& id, const std::string& channel, std::string_view dataset) {
        add_learned_video(database, id, {{"channel", channel}}, parse_json(dataset).value());
    }
    // The tools have to be ready before the build. The errors are checked here, so a broken index
    // shows up at its cause and not in a later answer.
    void build_index() {
        make_python_tools_ready();
        EXPECT_THAT(ask_command(app, video_chat_commands, "video_local_build", "{}"),
                    HasSubstr(R"("errors":[])"));
    }
    // One video whose channel name must vanish from answers. Tests below count the two chunks that
    // the index makes of it.
    void add_stew() {
        add_video(
            "v1", "밥짓는달",
            R"({"title": "김치찌개", "summary": "신김치로 끓이는 김치찌개", "category": "국·찌개", "facts": [
                      {"about": "두부", "text": "김치찌개 두부는 마지막에 넣는다"}]})");
    }
};

// Follows a question through both model requests: the first reply corrects it, the second answers
// it. The played answer deliberately contains the channel name, a list of sources and a suggestion
// behind its marker.
TEST_F(Questions, AreAnsweredHere) {
    add_stew();
    build_index();
    home.play(R"([
        {"program": "claude", "asked": "찾기 좋게 다듬어라", "steps": [{"reply": {
            "fixed": "김치찌개에 두부는 언제 넣어요?", "query": "김치찌개 두부 넣는 때"}}]},
        {"program": "claude", "asked": "지식 자료로만 대화하는", "steps": [{"reply": {"answer":
            "밥짓는달은 두부를 **마지막에** 넣어요. 달걀도 좋아요.\n\n## 참고한 영상\n- V1\n[[이어질 질문]]\n밥짓는달의 두부는 뭐예요?"}}]}])");
    home.runs();
    // Of the five history entries just "안녕" and "네" may reach the prompts. The role "assistant",
    // the blank text and the bare number are dropped, and the spaces around question and profile
    // are trimmed.
    const JsonValue reply =
        parse_json(ask(R"({"question": " 김치찌게 두부 언제너요? ", "stream": "s", "profile": " 2인 가구 ",
        "history": [{"role": "user", "text": "안녕", "at": 1}, {"role": "assistant", "text": "a"}, {"role": "agent", "text": " "}, 5,
                    {"role": "agent", "text": "네"}]})"))
            .value();
    // The channel name is gone together with the particle that followed it, and so is the list of
    // sources.
    EXPECT_EQ(text_at(reply, {"answer"}), "두부를 **마지막에** 넣어요. 달걀도 좋아요.");
    EXPECT_EQ(json_text(json_at(reply, {"suggestions"})), R"(["두부는 뭐예요?"])");
    EXPECT_EQ(text_at(reply, {"model"}), "CLI Account Pool");
    // Twelve characters are exactly the length of "sources":[] with its quotation marks, so this
    // checks for an empty list without fixing the rest of the reply.
    EXPECT_EQ(json_text(reply).substr(json_text(reply).find(R"("sources")")).substr(0, 12),
              R"("sources":[])");
    // The second step appears because the corrected text differs from what was asked. The last
    // entry is the answer's own text, which arrives as a delta.
    EXPECT_THAT(told, ElementsAre("질문을 읽고 있어요", "이렇게 읽었어요: 김치찌개에 두부는 언제 넣어요?",
                                  "찾을 내용: 김치찌개 두부 넣는 때",
                                  "관련 자료 1개에서 조각 2개를 골랐어요: 김치찌개", "답을 쓰고 있어요",
                                  HasSubstr("두부를 **마지막에** 넣어요")));
    std::vector<std::string> asked;
    for (const JsonValue& run : home.runs()) {
        // Runs without input carry no prompt, so they are left out before the two requests are
        // counted.
        if (!text_at(run, {"input"}).empty()) asked.emplace_back(text_at(run, {"input"}));
    }
    ASSERT_EQ(asked.size(), 2u);
    // The rewrite must see the question with its mistakes, while the second request gets the
    // corrected one behind the profile.
    EXPECT_THAT(asked[0],
                HasSubstr("[지난 대화]\n상대: 안녕\n나: 네\n\n[방금 한 말]\n김치찌게 두부 언제너요?"));
    EXPECT_THAT(asked[1], AllOf(HasSubstr("답만 써.\n\n[지난 대화]\n사용자: 안녕\n나: 네\n[목록]\nV1 "
                                          "김치찌개 | 국·찌개 | 신김치로 끓이는 김치찌개\n"
                                          "[자료]\n[1] (김치찌개 · 요약) summary"),
                                HasSubstr("여기 있는 건 다시 묻지 마] 2인 가구\n\n김치찌개에 두부는 언제 "
                                          "넣어요?\n\n[답을 다 쓴 다음]")));
}

// No reply is played at first, so both requests fail. The failed rewrite is tolerated, and the
// refusal comes from the request for the answer.
TEST_F(Questions, AreLookedUpAsTheyStandWithoutAModel) {
    add_stew();
    build_index();
    const std::string refused = ask(
        R"({"question": "두부", "stream": "", "history": [{"role": "user", "text": "김치찌개"}, {"role": "agent", "text": "네"}]})");
    EXPECT_THAT(refused, HasSubstr("refused \"CLI 계정 실행 실패:\\n[Gemini (AGY CLI) ("));
    // There is no step about how the question was read, because its text is unchanged. The search
    // words add the user's "김치찌개" but not the agent's "네".
    EXPECT_THAT(told, ElementsAre("질문을 읽고 있어요", "찾을 내용: 두부 김치찌개",
                                  HasSubstr("조각 2개를 골랐어요"), "답을 쓰고 있어요"));
    // An answer that only lists sources isn't accepted.
    home.play(R"([{"program": "claude", "steps": [{"reply": {"answer": "참고한 자료: V1"}}]}])");
    EXPECT_EQ(ask(R"({"question": "두부", "history": []})"),
              R"(refused "답을 만들지 못했어요. 잠시 뒤 다시 해 주세요")");
}

// Covers the ways to the back end: without tools, with tools but no videos, and with a login.
TEST_F(Questions, GoToTheBackEndWithoutAnIndex) {
    // The text itself contains a parenthesis followed by a quotation mark, which would end a plain
    // raw string, hence the delimiter x.
    const char* none = R"x(refused "먼저 Mivex에 로그인해 주세요 (왼쪽 아래 프로필 메뉴 → Mivex 로그인)")x";
    // White space is trimmed away first, so this question counts as empty and is refused before
    // anything asks for a login.
    EXPECT_EQ(ask(R"({"question": " \n", "history": []})"), R"(refused "질문이 비어 있어요")");
    EXPECT_EQ(ask(R"({"question": "a", "history": []})"), none);
    make_python_tools_ready();
    EXPECT_EQ(ask(R"({"question": "a", "history": []})"), none);

    StandInService service;
    // The member "more" shows that the reply is passed on as it is and not reduced to known
    // members.
    service.answer("POST /v1/video-data/chat", {.body = R"({"answer":"답","more":1})"});
    log_in_for_test(app, service);
    std::string history;
    for (int i = 0; i < 12; ++i)
        history += stage::fill(R"({}{"role": "user", "text": "{}"})", i ? "," : "", i);
    EXPECT_EQ(ask(R"({"question": "두부", "stream": "s", "mcp": " 요리 ", "history": [)" + history + "]}"),
              R"({"answer":"답","more":1})");
    const JsonValue body = parse_json(service.asked().at(0).body).value();
    EXPECT_EQ(text_at(body, {"mcp"}), "요리");
    // Messages 0 to 11 were given and the first one sent is "2", so the two oldest were dropped.
    EXPECT_EQ(json_text(list_at(body, {"history"}).at(0)), R"({"role":"user","text":"2"})");
    EXPECT_THAT(told, IsEmpty());
}

}  // namespace
}  // namespace app
