/*
 * Checks how line ranges are limited, how an answer is fitted into the old code, and what the
 * prompt tells the model about panes and lines.
 */
#include "foundry/modules/code_fix.h"

#include <gmock/gmock.h>

#include "base/json/member.h"
#include "foundry/guides.h"

namespace app {

using namespace stage;
using testing::HasSubstr;
using testing::Not;

TEST(CodeFix, OnlyTheChosenLinesChange) {
    // This text has four lines, the last of them empty, so 9 is lowered to 4. The next two cases
    // have swapped ends and a range before the first line.
    EXPECT_EQ(clamp_line_range("a\nb\nc\n", {2, 9}), (LineRange{2, 4}));
    EXPECT_EQ(clamp_line_range("a\nb\nc\n", {3, 1}), (LineRange{1, 3}));
    EXPECT_EQ(clamp_line_range("a\nb\nc\n", {0, 0}), (LineRange{1, 1}));

    // `code` is the expected code or, for an answer that must be refused, the expected error
    // message. The same blank answer is accepted for the CSS pane and refused for the HTML pane.
    const struct {
        CodeFix fix;
        std::string answer, code;
    } cases[] = {
        {{.code = "a\nb\nc", .lines = LineRange{2, 2}}, "B1\nB2\n", "a\nB1\nB2\nc"},
        {{.code = "a\nb\nc", .lines = LineRange{2, 2}}, "", "a\nc"},
        {{.code = "a\nb\n"}, "```js\nx\n```", "x\n"},
        {{.code = "a"}, "x", "x"},
        {{.pane = "css", .code = "a\n"}, " ", " \n"},
        {{.pane = "html", .code = "a"}, " ", "AI가 빈 코드를 돌려줬어요. 다시 시켜 주세요"},
        {{.code = "a"}, "", "AI가 빈 코드를 돌려줬어요. 다시 시켜 주세요"},
    };
    for (const auto& [fix, answer, code] : cases) {
        const auto fixed = apply_code_fix(fix, JsonValue::Object{{"code", answer}});
        EXPECT_EQ(fixed ? text_at(*fixed, {"code"}) : std::string_view(fixed.error()), code);
    }
    // An answer that repeats the old code is a success, but is reported as no change.
    EXPECT_EQ(*apply_code_fix({.code = "a"}, JsonValue::Object{{"code", "a"}})->get("changed"),
              JsonValue(false));
    EXPECT_FALSE(apply_code_fix({.code = "a\nb", .lines = LineRange{1, 1}}, "prose"));
}

TEST(CodeFix, TheModelReadsOtherPanesButChangesOne) {
    const CodeFix fix = {.panes = {{"css", ".a {}"}, {"html", "<p>"}, {"js", " "}},
                         .pane = "html",
                         .code = "<p>\n<b>",
                         .language = "html",
                         .lines = LineRange{2, 2},
                         .instruction = "굵게"};
    const std::string prompt = code_fix_prompt(fix);
    EXPECT_THAT(prompt, HasSubstr("**html 칸** 하나다"));
    // The CSS pane is followed at once by the current code, so neither the blank JS pane nor the
    // HTML pane is listed among the others.
    EXPECT_THAT(
        prompt,
        HasSubstr("[css 칸 — 읽기만. 여기서는 고칠 수 없다]\n```css\n.a {}\n```\n\n[지금 코드 전체]"));
    EXPECT_THAT(prompt, Not(HasSubstr("[js 칸")));
    EXPECT_THAT(prompt, HasSubstr("2~2번째 줄만 고친다"));
    EXPECT_THAT(prompt, HasSubstr("있는 값만 써라 (HTML 칸 `{{key}}`"));
    EXPECT_THAT(prompt, testing::EndsWith("[사용자 요청]\n굵게"));
    // With no pane and the default language, the prompt has to contain the rules for plain
    // JavaScript modules.
    EXPECT_THAT(code_fix_prompt({.code = "x"}), HasSubstr(code_js_contract()));
}

}  // namespace app
