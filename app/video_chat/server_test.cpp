// Tests knowledge servers, from their videos to an answer from their notes, with stand-ins for models and the
// back end.
#include "agents/test_agents.h"
#include "backend/test_login.h"
#include "base/json/member.h"
#include "command/ask.h"
#include "video_chat/commands.h"
#include "video_chat/knowledge/writer.h"
#include "video_chat/question/note_answer.h"
#include "video_chat/question/suggestions.h"
#include "video_chat/test_learned_video.h"
#include "video_store/dictionary.h"
#include "video_store/enrich_data.h"
#include "video_tools/python/test_python_tools.h"
#include "video_tools/python/text_vectors.h"

namespace app {
namespace {

using namespace stage;
using testing::AllOf;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;
using testing::Not;
using testing::SizeIs;

const std::string servers_path = "/v1/video-mcp/servers", notes_path = servers_path + "/closet/knowledge";

class KnowledgeServer : public testing::Test {
  protected:
    AgentHome home{"[]"};
    Database database = *open_main_db();
    StandInService service;
    App app;
    std::vector<std::string> told;

    KnowledgeServer() {
        log_in_for_test(app, service);
        for (const char* event : {"mcp-knowledge", "video-chat-step"}) {
            app.events.listen(event, [&](const std::string& json) {
                const JsonValue news = parse_json(json).value();
                told.emplace_back(text_at(news, {"label"}, text_at(news, {"text"})));
            });
        }
    }
    std::string ask(std::string name, std::string args = "{}") {
        return ask_command(app, video_chat_commands, std::move(name), std::move(args));
    }
    void add_video(const std::string& id, const std::string& title, std::string_view dataset) {
        add_learned_video(database, id, {{"title", title}, {"channel", "옷장달"}},
                          parse_json(dataset).value());
        ASSERT_TRUE(put_video_enrich_data(database, id, own_keys.upload, JsonValue::Object{{"count", 3}}));
    }
    void offer(const std::string& server) {
        service.answer("GET " + servers_path, {.body = R"({"servers":[)" + server + "]}"});
    }
    // Returns the input of all questions to models since the last call.
    std::vector<std::string> asked_models() {
        std::vector<std::string> asked;
        for (const JsonValue& run : home.runs()) {
            if (!text_at(run, {"input"}).empty()) asked.emplace_back(text_at(run, {"input"}));
        }
        return asked;
    }
    int64_t count_notes(const std::string& slug) {
        return int64_t(read_local_knowledge(database, slug)->size());
    }
};

constexpr const char* closet =
    R"({"slug": "closet", "public_id": "vmcp_1", "name": "데님", "videos": ["v1", "v2", "v3"],
    "hide_names": ["달지기", 5], "prompt": " 짧게 "})";

TEST_F(KnowledgeServer, IsBuiltAndAnswers) {
    make_python_tools_ready();
    add_video("v1", "청바지", R"({"title": "청바지", "summary": "청바지 고르기", "facts": [
        {"about": "셀비지", "text": "셀비지 데님은 옷장달TV 말로 끝단이 하얗다"}, {"about": "길이", "text": "길이는 복사뼈까지"}]})");
    add_video("v2", "청바지", R"({"title": "같은 제목", "summary": "다시 올린 것"})");
    add_video("v3", "", R"({"title": "제목 없는 것", "summary": "세탁은 뒤집어서"})");
    ASSERT_TRUE(upsert_dict_entry(database, parse_json(R"({"kind": "term", "name": "셀비지"})").value(), 1));
    EXPECT_THAT(ask("video_local_build"), HasSubstr(R"("errors":[])"));
    // Another server used to have this name.
    ASSERT_TRUE(database.run(
        "INSERT INTO local_mcps (slug, public_id, data, at) VALUES ('closet', 'vmcp_0', '', 1)"));
    offer(closet);
    service.answer("PUT " + notes_path, {.body = R"({"state":"ready"})"});
    home.play(R"([
        {"program": "claude", "asked": "흩어진 자료 조각", "steps": [{"reply": {
            "topics": [{"title": "고르기", "about": "고르는 기준", "chunks": [2, 1, 1, 99, -1]}, {"title": " ", "chunks": [0]},
                       {"title": "세탁", "about": "", "chunks": [0]}],
            "names": ["셀비지", "데님", "없는 말", "복사뼈"]}}]},
        {"program": "claude", "asked": "지식 노트를 써 줘", "steps": [{"reply": {
            "body": "달지기는 말한다: 셀비지는 끝단이 하얗다", "questions": ["셀비지는 뭐가 달라요?", "왜요?", "끝단이 하얀 이유"]}}]},
        {"program": "claude", "asked": "을 한 장으로 써 줘", "steps": [{"reply": {"body": " 끝단부터 본다 "}}]},
        {"program": "claude", "asked": "찾기 좋게 다듬어라", "steps": [{"reply": {}}]},
        {"program": "claude", "asked": "[고쳐 쓰기]", "steps": [{"reply": {"answer": "끝단이 하얀 셀비지를 권해요"}}]},
        {"program": "claude", "asked": "전문가야. 지금 메신저로", "steps": [{"reply": {
            "answer": "영상에서 달지기가 셀비지를 권해요\n[[이어질 질문]]\n길이는 어디까지가 좋아요?"}}]}])");
    home.runs();
    service.asked();
    EXPECT_EQ(ask("video_mcp_knowledge_build", R"({"slug": "closet"})"), R"({"state":"ready"})");
    EXPECT_THAT(told,
                ElementsAre("묶인 영상을 모으는 중", HasSubstr("영상 2개 · 조각 "), "노트 2개 가운데 0개 씀",
                            "관점을 쓰는 중", "이 PC 에 지식을 넣는 중", "서버에 올리는 중", ""));
    const std::vector<std::string> questions = asked_models();
    ASSERT_THAT(questions, SizeIs(4));
    EXPECT_THAT(questions[0], AllOf(HasSubstr("분야: \"데님\".\n"), HasSubstr("채널: 옷장달. "),
                                    HasSubstr("\n\n0|summary|요약: ")));
    EXPECT_THAT(questions[1], HasSubstr("절대 쓰지 마: "));

    const JsonValue sent = parse_json(service.asked().at(1).body).value();
    EXPECT_EQ(json_text(json_at(sent, {"videos"})), "2");
    // Terms of the subject must stay visible, even if a model takes them for names.
    EXPECT_EQ(json_text(json_at(sent, {"names"})), R"(["옷장달","복사뼈"])");
    const JsonValue::Array& notes = list_at(sent, {"notes"});
    ASSERT_THAT(notes, SizeIs(3));
    EXPECT_EQ(text_at(notes[0], {"body"}), "끝단부터 본다");
    EXPECT_THAT(text_at(notes[1], {"body"}), AllOf(HasSubstr("셀비지"), Not(HasSubstr("달지기"))));
    EXPECT_EQ(json_text(json_at(notes[1], {"questions"})), R"([{"likes":1,"q":"셀비지는 뭐가 달라요?"}])");
    EXPECT_THAT(list_at(notes[1], {"refs"}), SizeIs(2));

    told.clear();
    const JsonValue reply =
        parse_json(ask("video_chat",
                       R"({"question": "셀비지 데님", "mcp": "vmcp_1", "stream": "s", "history": []})"))
            .value();
    EXPECT_EQ(text_at(reply, {"answer"}), "끝단이 하얀 셀비지를 권해요");
    EXPECT_TRUE(flag_at(reply, {"knowledge"}));
    EXPECT_EQ(json_text(json_at(reply, {"found"})), "2");
    EXPECT_THAT(told, testing::Contains(HasSubstr("관련 지식을 떠올렸어요: ")));
    const std::vector<std::string> again = asked_models();
    ASSERT_THAT(again, SizeIs(3));
    EXPECT_THAT(again[1], AllOf(HasSubstr("\"데님\" 분야를"),
                                HasSubstr("따라]\n짧게\n\n[내가 아는 것]\n<관점>\n끝단부터 본다"),
                                HasSubstr("\n- 고르기: 고르는 기준"), HasSubstr("[[이어질 질문]]")));
    EXPECT_THAT(again[2], Not(HasSubstr("[[이어질 질문]]")));

    // Without the back end, its last answer is used.
    service.answer("GET " + servers_path, {.status = 503});
    EXPECT_THAT(ask("video_chat", R"({"question": "셀비지", "mcp": "closet", "history": []})"),
                HasSubstr(R"("knowledge":true)"));
}

TEST_F(KnowledgeServer, IsNotBuiltOutOfNothing) {
    const std::string build = "video_mcp_knowledge_build", args = R"({"slug": "closet"})";
    offer(R"({"slug": "../me"})");
    EXPECT_EQ(ask(build, args), R"(refused "없는 MCP 예요")");
    EXPECT_EQ(ask(build, R"({"slug": "../me"})"), R"(refused "없는 MCP 예요")");
    EXPECT_THAT(ask("video_mcp_knowledge", R"({"slug": "../me", "start": true})"), HasSubstr("주소 이름은 "));
    offer(closet);
    EXPECT_THAT(ask(build, args), HasSubstr("묶인 영상에 정리된 내용이 없어요"));
    add_video("v1", "청바지", R"({"title": "청바지", "summary": "청바지 고르기"})");
    home.play(R"([{"program": "claude"}])");
    EXPECT_EQ(ask(build, args), R"(refused "주제를 나누지 못했어요. 다시 해 주세요")");
    home.play(
        R"([{"program": "claude", "asked": "흩어진", "steps": [{"reply": {"topics": [{"title": "a", "about": "", "chunks": [0]}]}}]},
                  {"program": "claude"}])");
    EXPECT_EQ(ask(build, args), R"(refused "\"a\" 노트를 쓰지 못했어요")");
    // The login expires during the work.
    service.answer("GET " + servers_path, {.status = 401});
    EXPECT_EQ(ask(build, args), R"(refused "Mivex 로그인이 풀렸어요. 다시 로그인해 주세요")");
    service.asked();
    ask("video_mcp_knowledge", R"({"slug": "closet", "start": true})");
    ask("video_mcp_knowledge", R"({"slug": "closet", "start": false})");
    EXPECT_THAT(service.requests(), ElementsAre("POST " + notes_path, "GET " + notes_path));
}

TEST_F(KnowledgeServer, NotesComeFromTheBackEndOnce) {
    make_python_tools_ready();
    add_video("v1", "청바지", R"({"title": "청바지", "summary": "청바지 고르기"})");
    EXPECT_THAT(ask("video_local_build"), HasSubstr(R"("errors":[])"));
    home.play(R"([{"program": "claude", "steps": [{"reply": {"answer": "답이에요"}}]}])");
    const std::string question = R"({"question": "청바지", "mcp": "closet", "history": []})";
    const std::string note = R"({"status": "done", "kind": "note", "title": "고르기", "body": "끝단"})";
    const std::pair<std::string, bool> answers[] = {
        {R"({"state": "building", "notes": [)" + note + "]}", false},
        {R"({"state": "ready", "notes": [{"status": "done", "kind": "persona", "body": "a"}, {"status": "failed", "kind": "note", "body": "b"}]})",
         false},
        {R"({"state": "ready", "notes": [)" + note + "]}", true},
        {"{}", true},
    };
    offer(closet);
    for (const auto& [answer, is_known] : answers) {
        service.answer("GET " + notes_path, {.body = answer});
        EXPECT_THAT(ask("video_chat", question),
                    HasSubstr(is_known ? R"("knowledge":true)" : R"("knowledge":false)"))
            << answer;
    }
    EXPECT_EQ(count_notes("closet"), 1);
    // The name was given to another server, so the stored notes don't belong to it.
    offer(R"({"slug": "closet", "public_id": "vmcp_2", "name": "요리"})");
    EXPECT_THAT(ask("video_chat", question), HasSubstr(R"("found":0)"));
    EXPECT_EQ(count_notes("closet"), 0);
    // No request is sent for a name that would change the address.
    offer(R"({"slug": "../me", "public_id": "vmcp_3"})");
    service.asked();
    ask("video_chat", R"({"question": "청바지", "mcp": "vmcp_3", "history": []})");
    EXPECT_THAT(service.requests(), ElementsAre("GET " + servers_path));
}

TEST(KnowledgeNotes, AreReadFromWhatModelsWrite) {
    const auto answer = [](std::string_view text) { return parse_json(text).value(); };
    const auto topics = read_topics(
        answer(R"({"topics": [{"title": "a", "chunks": [7, 3, 3, 999]}, {"title": " ", "chunks": [1]}]})"),
        9);
    ASSERT_THAT(topics, SizeIs(2));
    EXPECT_THAT(topics[0].chunks, ElementsAre(3, 7));
    EXPECT_EQ(topics[1].title, "그 밖에 아는 것");
    EXPECT_THAT(read_topics(answer(R"({"topics": [{"title": "a", "chunks": [0, 1, 2, 3, 4]}]})"), 9),
                SizeIs(1));

    const auto questions = read_note_questions(answer(
        R"({"questions": ["왜 992를 추천하는가", "왜요?", "992와\n993은 뭐가 달라요?", "어디에서 사요？"]})"));
    EXPECT_THAT(questions,
                ElementsAre(NoteQuestion{"992와 993은 뭐가 달라요?", 2}, NoteQuestion{"어디에서 사요？", 1}));

    const auto glossary = glossary_notes({{"", "term", "Selvedge", "짧은 뜻"},
                                          {"", "term", " selvedge ", "더  긴\n뜻이다"},
                                          {"", "term", " ", "이름 없음"},
                                          {"", "term", "b", std::string(26'990, 'b')}});
    ASSERT_THAT(glossary, SizeIs(2));
    EXPECT_EQ(glossary[1].body, "- 더 긴 뜻이다");
}

TEST_F(KnowledgeServer, TellsOnlyWhatBelongsToTheQuestion) {
    make_python_tools_ready();
    const auto vectors = embed_texts({"셀비지 데님", "니트 세탁", "셀비지"}).value();
    const std::vector<NoteQuestion> questions = {{"셀비지 데님은 어때요?", 1},
                                                 {"셀비지 데님은 뭐예요?", 3},
                                                 {"달지기는 누구예요?", 9},
                                                 {"구독자 이벤트는 언제예요?", 9},
                                                 {"끝단은 왜 하얘요?", 2}};
    std::vector<StoredKnowledgeNote> notes = {
        {{"note", "니트", "세탁", "찬물"}, vectors[1]},
        {{"note", "달지기의 셀비지", "끝단", "달지기는 하얗다고 한다", {}, questions}, vectors[0]},
        {{"glossary", "", "", "- 셀비지 (Selvedge): 끝단\n- 달지기: 사람\r\n- 니트: 뜨개\n- a, b: 한 글자"},
         {}}};
    const ChatQuestion question = {.app = app,
                                   .stream = {},
                                   .text = "SELVEDGE 끝단",
                                   .history = {{"user", "끝단은  왜 하얘요"}, {"agent", "a b"}},
                                   .vector = vectors[2],
                                   .hidden_names = compile_hidden_name_filter({"달지기"})};
    const ChosenKnowledge knowledge = choose_knowledge(question, std::move(notes));
    ASSERT_THAT(knowledge.nearest, SizeIs(2));
    EXPECT_EQ(knowledge.nearest[0].title, "셀비지");
    EXPECT_THAT(knowledge.words, ElementsAre("- 셀비지 (Selvedge): 끝단"));
    EXPECT_THAT(
        expert_prompt(question, JsonValue(), knowledge),
        AllOf(HasSubstr("정도로만.\n- 다음 이름은 절대 입에 올리지 마"),
              HasSubstr("쓰지 마.\n\n[내가 아는 것]\n<관점>\n(없음)\n</관점>"),
              HasSubstr("</아는 주제>\n<지식 주제=\"셀비지\">\n하얗다고 한다\n</지식>\n<지식 주제=\"니트\">"),
              HasSubstr("끝단\n</브랜드 · 용어>\n\n[지난 대화]\n상대: 끝단은  왜 하얘요\n나: a b\n[상대가 "
                        "방금 한 말]\nSELVEDGE 끝단")));
    // Questions that were asked already or begin like another aren't suggested, nor are those far from the
    // answer.
    const std::vector<std::string> written = {"달지기", "길이는 어때요?", "색은 어때요?", "값은 어때요?"};
    EXPECT_THAT(
        choose_suggestions(question, knowledge.nearest, "셀비지 데님은 뭐예요", written),
        ElementsAre("길이는 어때요?", "색은 어때요?", "셀비지 데님은 뭐예요?", "셀비지 데님은 어때요?"));
    EXPECT_THAT(choose_suggestions(question, knowledge.nearest, "zzz", {}), IsEmpty());
}

}  // namespace
}  // namespace app
