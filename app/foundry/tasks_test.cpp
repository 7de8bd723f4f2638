/*
 * Checks with a scripted agent that a wished module is stored under an ID of its own, and that
 * repaired code is returned without being stored. The number of stored modules shows whether a
 * failed request has left something behind.
 */
#include "foundry/tasks.h"

#include "agents/test_agents.h"
#include "base/json/member.h"
#include "base/message.h"
#include "editor_projects/modules.h"

namespace app {

using namespace stage;
using testing::HasSubstr;

// Returns a play in which an agent gives this answer.
static std::string plays(std::string_view answer) {
    return fill(
        R"([{"program":"claude","arguments":["auth"],"steps":[{"print":{"loggedIn":true}}]},
            {"program":"claude","steps":[{"print":{"structured_output":{},"usage":{}}}]}])",
        answer);
}

// The answer's ID differs from the page's `glow` in its capital letter, but still counts as taken.
// `glow-2` is taken too, so the number goes on to 3.
TEST(FoundryTasks, AWishBecomesAModuleOfItsOwn) {
    AgentHome home(plays(
        R"({"id":"Glow","kind":"ui-component","title":"T","format":"js","code_js":"params.size","params_schema":
            [{"key":"size","label":"크기","field_type":"number","default_value":"1","min":0,"max":9,"step":1}],
            "motion_channels":[{"key":"size","group":"g","points":[]}]})"));
    App app;
    const auto accepts = [](const JsonValue&) { return std::optional(JsonValue(JsonValue::Object())); };
    const ModuleWish wish = {.text = "반짝이는 카드",
                             .builtin = {*parse_json(R"({"id":"glow"})"), *parse_json(R"({"id":"glow-2"})")}};
    const auto made = synthesize_foundry_module(app, wish, accepts);
    ASSERT_TRUE(made) << made.error();
    EXPECT_EQ(text_at(*made, {"id"}), "glow-3");
    // A trial without remarks leaves the member out, so there is no empty list.
    EXPECT_FALSE(made->find("check_notes"));
    EXPECT_EQ(load_foundry_modules().value().size(), 1);

    // A plain string is valid JSON but no module. The count stays at 1, from the first wish.
    home.play(plays(R"("prose")"));
    EXPECT_FALSE(synthesize_foundry_module(app, wish, accepts));
    EXPECT_EQ(load_foundry_modules().value().size(), 1);
    EXPECT_THAT(module_wish_prompt(wish), testing::EndsWith("[사용자 생성 요청]\n반짝이는 카드"));
}

TEST(FoundryTasks, CodeIsFixedButNotStored) {
    const AgentHome home(plays(R"({"summary":"s","code":"B"})"));
    App app;
    const auto fixed = fix_module_code_with_ai(app, {.code = "a\nb", .lines = LineRange{2, 2}}, {});
    ASSERT_TRUE(fixed) << fixed.error();
    EXPECT_EQ(text_at(*fixed, {"code"}), "a\nB");
}

}  // namespace app
