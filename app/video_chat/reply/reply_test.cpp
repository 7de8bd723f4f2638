// Tests how a model's answer becomes the page's reply.
#include "video_chat/reply/reply.h"

#include <gmock/gmock.h>

#include <thread>

#include "video_store/dictionary.h"
#include "video_store/test_videos.h"

namespace app {
namespace {

using namespace stage;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;
using testing::SizeIs;

const HiddenNameFilter no_names;

std::string repeat(std::string_view text, size_t times) {
    std::string all;
    while (times--) all += text;
    return all;
}

// The second text is one line, although the literal is split. The suggestions lose their number,
// quotes and carriage return, and the line about YouTube and the very short one are left out. The
// question back loses both of its prefixes. An option of 24 characters is kept and one of 25 is
// dropped, and the second section of the same kind adds nothing.
TEST(ReplyMarkers, EndTheAnswer) {
    const MarkedReply reply = parse_reply_markers(
        " 답이에요.\n\n[[이어질 질문]]\n1. 3만원대로 올리면 뭐가 달라져요?\n- \"유튜브에서는 "
        "뭐래요?\"\n짧아요?\n"
        "\"다른 색도 있어요?\"\r\n[[되묻기]]\n질문:질문: 어느 쪽이 좋아요?\n• 청바지 쪽\n" +
        repeat("가", 25) + "\n" + repeat("나", 24) + "\n[[되묻기]]\n셋째");
    EXPECT_EQ(reply.answer, "답이에요.");
    EXPECT_THAT(reply.suggestions, ElementsAre("3만원대로 올리면 뭐가 달라져요?", "다른 색도 있어요?"));
    EXPECT_EQ(reply.ask, (AskPrompt{"어느 쪽이 좋아요?", {"청바지 쪽", repeat("나", 24)}}));

    // A question with a single option is no choice, so there is nothing to ask.
    EXPECT_EQ(parse_reply_markers("답\n[[되묻기]]\n뭐가 좋아요?\n하나").ask, std::nullopt);
    // Double brackets with other words in them are ordinary text and stay in the answer.
    const MarkedReply plain = parse_reply_markers("답 [[아무거나]]");
    EXPECT_EQ(plain.answer, "답 [[아무거나]]");
    EXPECT_THAT(plain.suggestions, IsEmpty());
    // The instructions must contain the same markers as the search.
    for (const char* marker : {"[[되묻기]]", "[[이어질 질문]]", "[[코디]]"}) {
        // A marker at position 0 must count as found, which is why the result is an optional
        // position.
        EXPECT_EQ(find_reply_marker(marker), 0u);
        EXPECT_THAT(marker_instructions("[목록]"), HasSubstr(marker));
    }
    EXPECT_THAT(marker_instructions("[목록]"), HasSubstr("[목록] 안에서 답할 수 있는 것만"));
}

TEST(ReplyMarkers, ListOutfits) {
    const auto read = [](const std::string& lines) {
        return parse_outfits("답\n[[코디]]\n" + lines, compile_hidden_name_filter({"아크미"}));
    };
    // The first line has all parts: a label before the colon, the outfit, and products after the
    // bars. The hidden name is cut out of its product, and products of one character are dropped.
    // In the second line a "·" comes before the colon, and in the third 21 characters do, so
    // neither has a label and the whole line is the outfit.
    const struct {
        std::string line;
        Outfit outfit;
    } cases[] = {
        {"모터사이클 무드: 블랙 라이더 자켓 · 흰 티셔츠 || 아크미 제라도 406XX 자켓; 진;a",
         {"모터사이클 무드", "블랙 라이더 자켓 · 흰 티셔츠", {"제라도 406XX 자켓"}}},
        {"흰 셔츠 · 바지: 검정 슬랙스", {"", "흰 셔츠 · 바지: 검정 슬랙스", {}}},
        {repeat("가", 21) + ": 검정", {"", repeat("가", 21) + ": 검정", {}}},
    };
    for (const auto& [line, outfit] : cases) EXPECT_THAT(read(line), ElementsAre(outfit));
    // The last five lines are equal, so four results show both that the number is limited and that
    // repeated outfits are kept.
    EXPECT_THAT(read("이름: 일곱 글자다\n" + repeat("남색 코트와 회색 바지\n", 5)), SizeIs(4));
}

class Glossary : public TestVideos {
  protected:
    // Returns nothing because ASSERT_TRUE can only be used in a void function.
    void know(const std::string& name, const std::string& english, const std::string& meaning) {
        const JsonValue::Object entry{
            {"kind", "term"}, {"name", name}, {"name_en", english}, {"meaning", meaning}};
        ASSERT_TRUE(upsert_dict_entry(database, entry, 1));
    }
    // Joins the names with a comma after each, so that one comparison checks which terms were
    // found and their order.
    std::string explain(std::string_view answer, std::string_view question) {
        std::string names;
        const auto terms = glossary_terms(database, answer, question, compile_hidden_name_filter({"아크미"}));
        for (const GlossaryTerm& term : terms.value()) names += term.name + ",";
        return names;
    }
};

TEST_F(Glossary, ExplainsWordsOfTheAnswer) {
    know("셀비지", "Selvedge", repeat("가", 401));
    know("셀비지 데님", "", "뜻");
    know("핏", "fit", "뜻");
    know("데님", "denim", "뜻");
    know("아크미 진", "", "뜻");
    know("로", "", "뜻");
    know("가죽끈", "Lace", "아크미가 만든 끈");
    know("트윌", "", "");
    // Only one entry passes. "핏" and "데님" are common words, "아크미 진" contains a hidden name, and
    // "로" has a single character.
    EXPECT_EQ(explain("셀비지는 좋아요. 핏과 데님, 아크미 진도 로", ""), "셀비지,");
    // Both entries occur, but the shorter name is part of the longer one and is dropped.
    EXPECT_EQ(explain("셀비지 데님이라서 셀비지와 달라요", ""), "셀비지 데님,");
    // The rest "로운" is no particle, "반" belongs to the same word, and a digit counts as part of a
    // word too.
    for (const char* other : {"셀비지로운", "반셀비지", "셀비지2"}) EXPECT_EQ(explain(other, ""), "");
    // Words that the user knows come last.
    EXPECT_EQ(explain("셀비지에 LACE 하나", "셀비지가 뭐예요?"), "가죽끈,셀비지,");
    // The hidden name disappears from a meaning together with its particle, and 401 characters
    // become 400 and the ellipsis.
    const auto terms = glossary_terms(database, "가죽끈, 셀비지", "", compile_hidden_name_filter({"아크미"}));
    EXPECT_THAT(terms.value(), ElementsAre(GlossaryTerm{"가죽끈", "만든 끈"},
                                           GlossaryTerm{"셀비지", repeat("가", 400) + "…"}));
}

TEST(ChatDelta, ShowsNeitherMarkersNorHiddenNames) {
    App app;
    std::vector<std::string> shown;
    app.events.listen("video-chat-delta", [&](const std::string& json) { shown.push_back(json); });
    ChatQuestion question = {app, "a", "", {}, {}, compile_hidden_name_filter({"아크미"})};
    ChatDeltaContext context{question};
    // All five characters are held back, so the first event has an empty text.
    emit_chat_delta(context, "다섯 글자");
    emit_chat_delta(context, "곧바로 온 것은 보이지 않는다");
    // One millisecond longer than the pause between two events, so the next call isn't dropped.
    std::this_thread::sleep_for(std::chrono::milliseconds(31));
    // The marker is incomplete here. Without the name, 20 characters are left, and holding back 12
    // of them hides its beginning.
    emit_chat_delta(context, "아크미의 셔츠는 아주 두꺼워요. [[이어질 질");
    // Comes right after the previous event, but a complete marker doesn't wait. The text before it
    // is shown in full, and the next call sends nothing.
    emit_chat_delta(context, "아크미의 셔츠는 두꺼워요. [[이어질 질문]]\n왜");
    emit_chat_delta(context, "아크미의 셔츠는 두꺼워요. [[이어질 질문]]\n왜요?");
    EXPECT_THAT(shown, ElementsAre(R"({"id":"a","text":""})", R"({"id":"a","text":"셔츠는 아주 두"})",
                                   R"({"id":"a","text":"셔츠는 두꺼워요. "})"));
    question.stream.reset();
    // Needs a new context: the old one has seen a marker and would stay silent even with a stream.
    ChatDeltaContext unseen{question};
    emit_chat_delta(unseen, "아무도 보지 않는다. 그래도 답은 온다");
    EXPECT_THAT(shown, SizeIs(3));
}

}  // namespace
}  // namespace app
