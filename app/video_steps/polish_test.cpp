/*
 * Checks with a scripted agent that a long transcript is asked about in slices whose line numbers
 * continue.
 */
#include "video_steps/polish.h"

#include "agents/test_agents.h"
#include "base/json/member.h"

namespace app {
namespace {

TEST(UselessLines, AreLookedForInSlicesOfOneTranscript) {
    AgentHome home(R"([{"program": "claude", "steps": [{"reply": {"skip": [
        {"from": 400, "to": 401, "why": "인사 · 잡담"}, {"from": 401, "to": 402, "why": "인사 · 잡담"}]}}]}])");
    // With 400 lines at once, 402 make two slices. The last index is 401, so the range that ends
    // at 402 is dropped both times.
    const std::vector<TranscriptLine> lines(402, {"말", 0, 1});
    const auto ranges =
        find_useless_lines(new_ai_client({}, home.folder, "v1").value(), "기타", lines).value();
    const SkipRange greeting{400, 401, "인사 · 잡담"};
    EXPECT_THAT(ranges, testing::ElementsAre(greeting, greeting));  // one from each of the two parts
    EXPECT_THAT(std::string(text_at(home.runs().back(), {"input"})),
                testing::HasSubstr("분류: 기타\n\n자막:\n[400] 말\n[401] 말\n"));
}

}  // namespace
}  // namespace app
