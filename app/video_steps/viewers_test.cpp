/*
 * Checks which comments reach a question, in what order and form, and that questions carry the
 * title, summary and facts of the video. Raw comments pass through read_comments and then
 * comment_lines, so one expected text covers both. For the questions, a fake agent records what it
 * was asked.
 */
#include "video_steps/viewers.h"

#include "agents/test_agents.h"
#include "base/json/member.h"

namespace app {
namespace {

using namespace stage;
using testing::HasSubstr;

JsonValue json(std::string_view text) {
    return parse_json(text).value();
}

TEST(Comments, AreThoseOfViewersTheMostLikedFirst) {
    const JsonValue::Array comments = read_comments(json(R"({"comments": [
        {"text": "주인의 말", "like_count": 90, "parent": "root", "author_is_uploader": true},
        {"text": "첫\n줄", "like_count": 3, "parent": "root", "is_favorited": true, "timestamp": 17},
        {"text": "답", "like_count": 3, "parent": "Ug1", "author_is_uploader": true},
        {"text": "많이", "like_count": 12}, {"text": "반", "like_count": 3.5}]})"));
    // The owner's own comment is left out despite its 90 likes, but the owner's reply stays. The
    // two with 3 likes keep their order, and 3.5 isn't a whole number and counts as 0.
    EXPECT_EQ(
        comment_lines(comments),
        "[공감 12] 많이\n[공감 3 · 채널 주인이 하트] 첫 줄\n[공감 3 · 답글 · 채널 주인] 답\n[공감 0] 반\n");
    EXPECT_EQ(text_at(comments[0], {"text"}), "주인의 말");
    EXPECT_EQ(whole_at(comments[2], {"at"}), 17);
    // The owner's comment isn't counted.
    EXPECT_EQ(comment_lines({comments.begin(), comments.end() - 1}), "");

    const std::string text(3000, 'x');
    JsonValue::Array many(60, JsonValue::Object{{"text", text}, {"likes", 1}});
    // sizeof counts the closing zero, which here stands for the line break. A line has 3012 bytes:
    // 19 of them make 57,228, and a twentieth would pass 60,000.
    EXPECT_EQ(comment_lines(many).size(), 19 * (text.size() + sizeof("[공감 1] ")));
}

TEST(Viewers, AreAskedAboutWithWhatTheVideoSays) {
    AgentHome home(R"([{"program": "claude"}])");
    const AiClient client = new_ai_client({}, home.folder, "v1").value();
    // One fact more than a question takes, so the count at the end must be 25.
    JsonValue::Array facts(26, json(R"({"about": "바지", "text": "튼튼하다"})"));
    const VideoFacts video = {"제목 {}", "채널", JsonValue::Object{{"summary", "요약"}, {"facts", facts}}};
    const auto question = [&] { return std::string(text_at(home.runs().back(), {"input"})); };

    ASSERT_TRUE(sum_up_comments(client, video, "[공감 1] 좋다\n"));
    EXPECT_THAT(question(), HasSubstr("영상 제목: 제목 {}\n영상 요약: 요약\n\n댓글:\n[공감 1] 좋다\n"));
    ASSERT_TRUE(judge_advertisement(client, video));
    const std::string asked = question();
    EXPECT_THAT(asked, HasSubstr("채널: 채널\n요약: 요약\n사실:\n- 바지: 튼튼하다\n- 바지"));
    size_t count = 0;
    for (size_t at = 0; (at = asked.find("- 바지", at)) != asked.npos; ++at) ++count;
    EXPECT_EQ(count, 25u);
}

}  // namespace
}  // namespace app
