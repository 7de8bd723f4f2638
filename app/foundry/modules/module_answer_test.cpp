/*
 * Checks fence removal, the choice between template and function, and the reasons for refusing an
 * answer. The helpers wrap a list of members into a JSON object and replace the page's trial with
 * a fixed reply, so no page is needed.
 */
#include "foundry/modules/module_answer.h"

#include <gmock/gmock.h>

#include "base/json/member.h"

namespace app {
namespace {

using namespace stage;
using testing::ElementsAre;
using testing::HasSubstr;

// One parameter with a matching motion channel, to append to the members under test. Code that
// goes with it has to use `size`: the tests below expect "x" to be refused and "size" to pass.
constexpr std::string_view moving =
    R"("params_schema":[{"key":"size","field_type":"number","default_value":"1"}],"motion_channels":[{"key":"size",
       "group":"g","points":[{"time":0,"value":"1","ease":"linear"},{"time":1,"value":"2","ease":"hold"}]}])";

// The default reply has neither problems nor warnings. A reply of "null" makes the trial return
// nothing, as if no page could run the module.
SceneAnswer<CheckedModule> check(std::string members, std::string_view reply = "{}") {
    const JsonValue answer = parse_json("{" + members + "}").value(), said = parse_json(reply).value();
    return check_ai_module_answer(
        answer, [&](const JsonValue&) { return said == JsonValue() ? std::nullopt : std::optional(said); });
}
// Accepted answers give an empty text, so a test that expects a reason fails if nothing was
// refused.
std::string refusal(std::string members, std::string_view reply = "{}") {
    const auto checked = check(std::move(members), reply);
    return checked ? "" : checked.error();
}

}  // namespace

TEST(ModuleAnswer, FencesComeOff) {
    EXPECT_EQ(strip_code_fence("\n```js\nreturn 1\n```\n"), "return 1");
    EXPECT_EQ(strip_code_fence("  a ``` b\n"), "  a ``` b");
    EXPECT_EQ(strip_code_fence("```return 1```"), "");
    EXPECT_EQ(strip_code_fence("```"), "```");
}

TEST(ModuleAnswer, TheCodeDecidesTheForm) {
    const std::string rest = "," + std::string(moving);
    // The stated format is "html", but only `code_js` has code, so the result must be a function
    // without `format`.
    const auto function =
        check(R"("format":"html","html":" ","code_js":"```js\nsize\n```","kind":"camera")" + rest);
    ASSERT_TRUE(function) << function.error();
    EXPECT_EQ(text_at(function->module, {"code_js"}), "size");
    EXPECT_FALSE(function->module.find("format"));
    EXPECT_FALSE(function->module.find("motion_channels"));
    const auto page = check(R"("html":"{{size}}","js":"Date.now","code_js":"")" + rest);
    ASSERT_TRUE(page) << page.error();
    EXPECT_EQ(text_at(page->module, {"format"}), "html");
    EXPECT_THAT(page->warnings, ElementsAre(HasSubstr("JS 칸: Date.now 대신")));
}

TEST(ModuleAnswer, NothingHalfIsTaken) {
    const std::string rest = "," + std::string(moving);
    // The empty trial function is never called here, because an answer that isn't an object is
    // refused before.
    EXPECT_THAT(check_ai_module_answer("prose", {}).error(), HasSubstr("모듈을 돌려주지 않았어요"));
    EXPECT_THAT(refusal(R"("code_js":"``` ```")" + rest), HasSubstr("빈 코드를"));
    EXPECT_THAT(refusal(R"("code_js":"x","params_schema":5)"), HasSubstr("값 목록이 틀려서"));
    // An empty parameter list is valid, so the check gets as far as the missing channels.
    EXPECT_THAT(refusal(R"("code_js":"x","params_schema":[])"), HasSubstr("(motion_channels)이 빠졌어요"));
    EXPECT_THAT(refusal(R"("code_js":"x")" + rest), HasSubstr("모션 속성 size를"));
    EXPECT_THAT(
        refusal(R"("html":"size")" + rest, R"({"problems":[{"pane":"js","line":3,"message":"bad"}]})"),
        HasSubstr("(JS 칸 3번째 줄: bad)"));
    // A trial that couldn't run leaves the module accepted, with a warning.
    EXPECT_THAT(check(R"("code_js":"size")" + rest, "null")->warnings,
                ElementsAre(HasSubstr("미리 돌려 보지")));
}

}  // namespace app
