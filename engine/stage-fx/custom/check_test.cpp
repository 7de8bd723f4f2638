/*
 * Feeds short WGSL texts to the two shader checks and compares their answers. The tables pair each
 * text with the whole message of the subset check, so the line number and the choice among several
 * faults count too; an empty message means that the text was accepted. The cost check for software
 * devices is only asked whether a text fits. In the expected totals a function body counts as one
 * turn, and each turn of a loop adds one more, plus whatever it calls.
 */
#include "stage-fx/custom/check.h"

#include <gtest/gtest.h>

namespace stage {
namespace {

std::string verdict(std::string_view code) {
    const auto checked = check_shader_subset(code);
    return checked ? "" : checked.error();
}

// The text becomes the body of `effect` and begins on line 2.
std::string in_effect(std::string_view body) {
    return "fn effect(p: vec2f) -> vec4f {\n" + std::string(body) + "\n}";
}

constexpr std::string_view loop_form =
    "2줄: 반복은 for (var i = 0; i < 16; i++) 꼴만 쓴다(정수 상수 범위, 1씩 또는 상수만큼 증가)";

TEST(ShaderSubset, TellsTheFirstFault) {
    // Calls are followed from `effect`: the cycle of `a` and `b` is refused because `effect` calls
    // `a`, while `unused` may loop without end and call itself.
    const struct {
        std::string code, message;
    } cases[] = {
        {in_effect("return src(p);"), ""},
        {in_effect("// 한글\n/* /* 한글 */ */ return src(p);"), ""},
        {in_effect("let texel = 1.0; return vec4f(texel);"), ""},
        {"const a = 1; alias V = vec2f; struct S { x: f32 };\n" + in_effect("return src(p);"), ""},
        {in_effect("let 한 = 1;"), "2줄: 쓸 수 없는 글자가 있다"},
        {in_effect("/* /* */"), "3줄: 닫히지 않은 주석"},
        {in_effect("return textureLoad(a, b, 0);"), "2줄: 'textureLoad'은(는) 쓸 수 없다"},
        {in_effect("let H = 1;"), "2줄: 'H'은(는) 쓸 수 없다"},
        {in_effect("loop { }"), "2줄: 'loop'은(는) 쓸 수 없다"},
        {"@fragment " + in_effect(""), "1줄: @(진입점, 바인딩)은 쓸 수 없다"},
        {"var<private> x = 1;", "1줄: 'private'은(는) 쓸 수 없다"},
        {"var x = 1;", "1줄: 맨 바깥에는 fn, const, struct, alias만 둔다"},
        {"fn other() {}", "fn effect(p: vec2f) -> vec4f 가 없다"},
        {"fn (", "1줄: fn 뒤에 이름이 없다"},
        {"fn", "1줄: fn 뒤에 이름이 없다"},
        {"\nfn effect() { if x { }", "2줄: 닫히지 않은 중괄호"},
        {"fn a() { b(); }\nfn b() { a(); }\nfn effect() { a(); }", "a: 함수가 자기 자신을 다시 부른다"},
        {"fn unused() { for (;;) { unused(); } }\n" + in_effect(""), ""},
    };
    for (const auto& [code, message] : cases) EXPECT_EQ(verdict(code), message) << code;
}

TEST(ShaderSubset, CountsLoops) {
    const auto loop = [](std::string_view header, std::string_view body = "") {
        return "for (" + std::string(header) + ") {" + std::string(body) + "}";
    };
    // The total for n turns is 1 + n * (1 + n): 31 gives 993 and passes, 32 gives 1057 and exceeds
    // 1024.
    const auto nested = [&](int turns) {
        const std::string end = std::to_string(turns);
        return loop("var i = 0; i < " + end + "; i++", loop("var j = 0; j < " + end + "; j++"));
    };
    const std::string changed = "2줄: 반복 변수 i을(를) 몸통에서 바꿀 수 없다";
    const auto over = [](int count) {
        return "픽셀 하나에 반복이 " + std::to_string(count) + "번 돈다. 1024번까지 받는다";
    };
    // With a step of 4294967295, `<` ends after one turn, while `<=` would need another step that
    // wraps. `i <= 4092` in steps of 4 takes 1024 turns, and the function body makes it 1025. An
    // inner loop that declares `i` again counts as a change of the outer variable.
    const struct {
        std::string body, message;
    } cases[] = {
        {loop("var i: u32 = 0u; i < 16u; i++", "x += i;"), ""},
        {loop("var i = -8; i <= 0x10; i += 4"), ""},
        {loop("var i = 10; i < 0; i++"), ""},
        {nested(31), ""},
        {nested(32), over(1057)},
        {loop("var i = 0; i <= 4092; i += 4"), over(1025)},
        {loop("var i = 0; i < n; i++"), std::string(loop_form)},
        {loop("var i = 0; i < 9; i = i + 1"), std::string(loop_form)},
        {loop("var i = 0; i < 9; i += 0"), std::string(loop_form)},
        // The variable would wrap around and never reach the end.
        {loop("var i = 0; i <= 2147483647; i += 2147483647"), std::string(loop_form)},
        {loop("var i = 0u; i <= 4294967295u; i += 4294967295"), std::string(loop_form)},
        {loop("var i = 0u; i < 4294967295u; i += 4294967295"), ""},
        // However the variable is assigned.
        {loop("var i = 0; i < 9; i++", "i = 0;"), changed},
        {loop("var i = 0; i < 9; i++", "i -= 1;"), changed},
        {loop("var i = 0; i < 9; i++", "(i) = 0;"), changed},
        {loop("var i = 0; i < 9; i++", "((i))--;"), changed},
        {loop("var i = 0; i < 9; i++", "let q = &i; *q = 0;"), changed},
        {loop("var i = 0; i < 9; i++", "let q = &((i)); *q = 0;"), changed},
        {loop("var i = 0; i < 9; i++", "i\v= 0;"), changed},
        {loop("var i = 0; i < 9; i++", "let x = (i); let y = f(i) == i;"), ""},
        {loop("var i = 0; i < 9; i++", loop("var i = 0; i < 9; i++")), changed},
    };
    for (const auto& [body, message] : cases) EXPECT_EQ(verdict(in_effect(body)), message) << body;
    const std::string helper = "fn a() { for (var i = 0; i < 16; i++) {} }\n";
    // The helper costs 1 + 16 = 17, so a turn that calls it costs 18: 61 turns give 1 + 61 * 18 =
    // 1099, and 16 turns give 289.
    EXPECT_EQ(verdict(helper + in_effect(loop("var i = 0; i < 61; i++", "a();"))), over(1099));
    EXPECT_EQ(verdict(helper + in_effect(loop("var i = 0; i < 16; i++", "a();"))), "");
}

// Such code keeps the compiler of a software driver busy for minutes.
TEST(ShaderSubset, CountsReadsForTheProcessor) {
    const auto fits = [](std::string_view functions, std::string_view body) {
        return check_software_cost(std::string(functions) + in_effect(body)).has_value();
    };
    // `loop` leaves its brace open, so each body below must close it, and can put a second loop
    // inside.
    const std::string three = "src(p); src_clamp(p); src_texel(q);", loop = "for (var i = 0; i < 8; i++) {";
    const std::string twice = "fn f() { " + three + " } fn g() { f(); f(); }\n";
    // Two loops side by side may have three reads each, but nested ones add up to six for the
    // outer body, one more than the limit of five.
    EXPECT_TRUE(fits("", loop + three + "} " + loop + three + "}"));
    EXPECT_FALSE(fits("", loop + three + three + "}"));
    EXPECT_FALSE(fits("", loop + three + loop + three + "} }"));
    // `g` reads six times through its two calls of `f`. That is fine outside a loop and too much
    // inside one.
    EXPECT_TRUE(fits(twice, "g(); " + loop + "f(); }"));
    EXPECT_FALSE(fits(twice, loop + "g(); }"));
    // Two reads fit into a loop body, but 600 turns make 1200 reads for a pixel, above 1024.
    EXPECT_FALSE(fits("", "for (var i = 0; i < 600; i++) { src(p); backdrop(p); }"));
}

// Whatever follows any kind of line break is compiled, so it must be checked.
TEST(ShaderSubset, EndsLineCommentsWhereTheCompilerDoes) {
    // If a break were missed, `loop {}` would stay part of the comment and the verdict would be
    // empty, since the closing brace follows after a real newline.
    for (std::string_view end : {"\n", "\r", "\v", "\f", "\u0085", "\u2028", "\u2029"})
        EXPECT_NE(verdict(in_effect("// a" + std::string(end) + "loop {}")), "") << int(end.front());
}

TEST(ShaderSubset, FollowsLongChainsOfCalls) {
    std::string code = "fn effect() { f0(); }";
    const int count = 4000;
    for (int i = 0; i < count; ++i)
        code += "fn f" + std::to_string(i) + "(){f" + std::to_string(i + 1) + "();}";
    // The last function calls nothing and so ends the chain. Without any loop, `effect` and f0 to
    // f4000 cost one turn each, 4002 in all.
    code += "fn f" + std::to_string(count) + "(){}";
    EXPECT_EQ(verdict(code), "픽셀 하나에 반복이 4002번 돈다. 1024번까지 받는다");
}

}  // namespace
}  // namespace stage
