/*
 * Runs two tables of formulas through parsing and evaluation: one with expected values, one with
 * expected messages. Several cases come in pairs that sit just inside and just outside a limit, so
 * a changed limit in the parser needs changes in both tables.
 */
#include "stage-anim/expr/surface.h"

#include <gmock/gmock.h>

#include <cmath>

namespace stage {
namespace {

std::string repeat(std::string_view text, int times) {
    std::string out;
    while (times-- > 0) out += text;
    return out;
}

TEST(SurfaceExpression, Values) {
    const double u = 0.25, v = 3, t = 2;
    // The last case has 64 values and 63 additions, so 127 steps, one below the limit. Its sum is
    // 64 * 0.25 = 16.
    const std::pair<std::string, double> cases[] = {
        {"400*(u-0.5)", -100},
        {"40*sin(8*u+t)*cos(8*v)", 40 * std::sin(4) * std::cos(24)},
        {"2-3-4", -5},
        {"2*3+4*5", 26},
        {"-u*v", -0.75},
        {"--u", 0.25},
        {" tan ( t ) + \v t ", std::tan(2) + 2},
        {"+.5+5.", 5.5},
        {"8/2/2", 2},
        {repeat("(", 32) + "u" + repeat(")", 32), 0.25},
        {repeat("-", 32) + "u", 0.25},
        {"0." + repeat("0", 400) + "1", 0},
        {repeat("u+", 63) + "u", 16},
    };
    for (const auto& [text, expected] : cases) {
        auto expr = parse_surface_expression(text);
        ASSERT_TRUE(expr) << text << ": " << fmt_surface_expr_error(expr.error());
        // NAN equals nothing, so a failed evaluation fails the case.
        EXPECT_DOUBLE_EQ(eval_surface_expression(*expr, u, v, t).value_or(NAN), expected) << text;
    }
}

TEST(SurfaceExpression, Errors) {
    constexpr std::string_view ascii = "식은 ASCII 512바이트까지 허용한다", deep = "식이 너무 깊다",
                               trailing = "식 끝에 알 수 없는 문자가 있다", closing = "식에 닫는 괄호가 없다",
                               operand = "식에는 숫자, u v t, 사칙연산, sin cos tan만 쓸 수 있다",
                               broken = "식에서 0으로 나눴거나 계산 범위를 넘었다";
    // With 64 repeats, "u+" needs 65 values and 64 additions, 129 steps and so one too many. Each
    // "u+(" adds two levels, one for the right operand and one for the parenthesis: 17 of them
    // reach 34, above the limit of 32. The row of 513 signs also shows that the length is checked
    // before the characters.
    const std::pair<std::string, std::string_view> cases[] = {
        {repeat("@", 513), ascii},
        {"é", ascii},
        {repeat("(", 33) + "u" + repeat(")", 33), deep},
        {repeat("-", 33) + "u", deep},
        {repeat("u+(", 17) + "u" + repeat(")", 17), deep},  // a right operand adds a level too
        {repeat("u+", 64) + "u", "식은 연산과 값을 합쳐 128개까지 허용한다"},
        {"sin u", "삼각함수에 괄호가 필요하다"},
        {"(u", closing},
        {"cos(u", closing},
        {"", operand},
        {"  ", operand},
        {"1.2.3", operand},
        {".", operand},
        {"u*x", operand},
        {repeat("9", 400), "식의 숫자가 너무 크다"},
        {"u v", trailing},
        {"2u", trailing},
        {"1e5", trailing},
        {"u/0", broken},
        {"0*u/0", broken},
    };
    for (const auto& [text, expected] : cases) {
        auto expr = parse_surface_expression(text);
        // Passes on a parsing error, so that one table covers both stages. With u = 1 the last two
        // cases give infinity and NaN.
        auto value = expr ? eval_surface_expression(*expr, 1, 1, 1) : fail(expr.error());
        ASSERT_FALSE(value) << text;
        EXPECT_EQ(fmt_surface_expr_error(value.error()), expected) << text;
    }
}

}  // namespace
}  // namespace stage
