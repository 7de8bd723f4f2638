/*
 * Tests parsing and evaluation together, from the expression's text to a number or an error
 * message. value_of() serves the cases that should succeed, and error_of() those that should fail,
 * with an input source that fails on purpose for some IDs. Further tests cover the random
 * functions, whose exact numbers are not pinned but compared with each other or checked against
 * bounds.
 */
#include "stage-anim/expr/expr.h"

#include <gmock/gmock.h>

#include <cmath>
#include <limits>

#include "base/text/number_text.h"

namespace stage {
namespace {

// Stands for a failed evaluation in value_of(). It is near no number, so an error cannot pass for
// an expected value.
constexpr double nan = std::numeric_limits<double>::quiet_NaN();

// Returns the number or the error's text.
std::string error_of(std::string_view text, std::span<const std::string_view> inputs = {}) {
    // An empty string means that parsing and evaluation both succeeded; the number itself is
    // dropped.
    auto expr = parse_anim_expr(text, inputs);
    if (!expr) return fmt_motion_error(expr.error());
    ExprInputs source = [](uint64_t id, double time) -> Result<double, AnimError> {
        // IDs are positions in `inputs`, so the first name can be read and each later one fails.
        if (id > 0) return fail(AnimError(AnimError::NoKeys{}));
        return time * 10;
    };
    auto value = eval_anim_expr(*expr, {.inputs = &source, .t = 2, .fps = 30});
    return value ? "" : fmt_anim_error(value.error());
}

// With the default environment, frame is 0.5 * 24 = 12. It has no input source, and no input names
// are passed to the parser.
double value_of(std::string_view text, ExprEnv env = {.t = 0.5, .fps = 24, .value = 7}) {
    auto expr = parse_anim_expr(text);
    // The streamed message is evaluated only if the check fails, so error() is not called on a
    // successful result.
    EXPECT_TRUE(expr) << text << ": " << fmt_motion_error(expr.error());
    return expr ? eval_anim_expr(*expr, env).value_or(nan) : nan;
}

TEST(Expression, Values) {
    // Some rows settle a choice between two readings. "0 ? 5 : 0 || 3" is 1 because || binds
    // tighter than ?:, and "2 + 3 * 4 % 5" is 2 + (12 % 5) = 4. In "clamp(5, 10, 0)" the limits
    // are reversed and the upper one, applied last, wins. Where both ends of an ease coincide, it
    // is a step: at t = 0.5, a step at 0.5 is already over and one at 1 has not begun.
    const std::pair<std::string_view, double> cases[] = {
        {"value + 20 * sin(2 * pi * t)", 7 + 20 * std::sin(3.141592653589793)},
        {"t < 1 ? 0 : lerp(0, 100, t - 1)", 0},
        {"frame", 12},
        {"fps", 24},
        {"5. + .5 + 1e2 + 1E-1", 105.6},
        // Grouping.
        {"-2 * 3 + 10", 4},
        {"2 - 3 - 4", -5},
        {"2 + 3 * 4 % 5", 4},
        {"1 || 0 ? 5 : 6", 5},
        {"0 ? 5 : 0 || 3", 1},
        {"0 ? 1 : 0 ? 2 : 3", 3},
        {"1 < 2 && 2 < 3", 1},
        {"!1 || !0 && +1", 1},
        // Logic.
        {"!2", 0},
        {"1 && 0", 0},
        {"0 || 2", 1},
        {"sqrt(-1) ? 5 : 6", 5},
        {"sqrt(-1) == sqrt(-1)", 0},
        {"sqrt(-1) != sqrt(-1)", 1},
        {"0 && wiggle(1, 1, 0)", 0},
        {"1 || wiggle(1, 1, 0)", 1},
        {"1 <= 1", 1},
        {"1 >= 2", 0},
        {"1 > 0", 1},
        // Functions.
        {"-7 % 3", -1},
        {"mod(-7, 3)", 2},
        {"mod(7, -3)", -2},
        {"cos(0) + tan(0) + asin(1) * 2 - pi", 1},
        {"acos(1) + atan(1) * 4 - pi", 0},
        {"atan2(1, 0) * 2 - pi", 0},
        {"sqrt(9) + abs(-2) + floor(-1.5) + ceil(1.2)", 5},
        {"round(2.5) * 10 + round(-2.5)", 27},
        {"sign(-3) + sign(0)", -1},
        {"exp(0) + ln(1) + log10(1000)", 4},
        {"deg(pi) + rad(180) - pi", 180},
        {"pow(2, 10)", 1024},
        {"min(1, sqrt(-1), 3)", 1},
        {"max(4, sqrt(-1), 3)", 4},
        {"clamp(5, 10, 0)", 0},
        {"linear(0.25, 0, 100)", 25},
        {"linear(3, 2, 4, 0, 10)", 5},
        {"ease(0.5, 0, 100)", 50},
        {"ease(t, 0.5, 0.5, 0, 10)", 10},
        {"ease_in(t, 1, 1, 0, 10)", 0},
        {"ease_in(0.3, 0, 1) + ease_out(0.7, 0, 1)", 1},
        {"noise(3) + noise(-2)", 0},
        {"random(1, 5, 5)", 5},
        {"wiggle(2, 10) - wiggle(2, 10, 1, 0.9)", 0},  // whole periods, as t · frequency is whole
    };
    for (const auto& [text, expected] : cases) {
        // The tolerance is relative for large numbers and absolute for small ones: about 1e-9 for
        // 1024, but 1e-12 for anything up to 1.
        EXPECT_NEAR(value_of(text), expected, 1e-12 * std::max(1.0, std::abs(expected))) << text;
    }
    // -0 and 0 compare equal, so only the sign bit shows that sign() hands a zero back unchanged.
    EXPECT_TRUE(std::signbit(value_of("sign(-0)")));
    EXPECT_EQ(value_of("frame", {.t = 0.9999999, .fps = 30}), 30);
}

TEST(Expression, RandomNumbersDependOnTheCallAndItsArguments) {
    EXPECT_EQ(value_of("random(1)"), value_of("random(1)"));
    // Equal arguments still give different numbers within one expression, because each call has
    // its own number in the hash.
    EXPECT_NE(value_of("random(1) - random(1)"), 0);
    // The bits of the argument are hashed, and 0 and -0 differ in their sign bit.
    EXPECT_NE(value_of("random(0)"), value_of("random(-0)"));
    // noise takes a call number just as random does, so random(1) is the second call on both
    // sides.
    EXPECT_EQ(value_of("0 * random(9) + random(1)"), value_of("0 * noise(9) + random(1)"));
    // The inner call finishes first, so it is the first to be counted.
    std::string inner = sentence_number(value_of("random(1)"));
    // The number goes through text and back, so this also needs sentence_number() to keep it
    // exact; one changed bit would give another hash.
    EXPECT_EQ(value_of("random(random(1))"), value_of("0 * random(1) + random(" + inner + ")"));
    for (double t = 0; t < 3; t += 0.01) {
        EXPECT_LE(std::abs(value_of("noise(t * 1e3)", {.t = t})), 1);
        // With a gain of 0.5 the octaves weigh 1 + 0.5 + 0.25 and so on, which stays below 2 for
        // an amplitude of 1.
        EXPECT_LE(std::abs(value_of("wiggle(3, 1, 10, 0.5)", {.t = t})), 2);
        double random = value_of("random(t, 10, 20)", {.t = t});
        EXPECT_TRUE(random >= 10 && random < 20);
    }
    // The distance of infinity from its own floor is NaN, and it carries through to the result.
    EXPECT_TRUE(std::isnan(value_of("noise(1 / 0)")));
}

TEST(Expression, Errors) {
    // The whole expression already counts as one level, so 32 brackets or signs make 33 and are
    // refused, while 31 just fit.
    std::string deep = std::string(32, '('), minus = std::string(32, '-');
    std::string sum = "1";
    for (int i = 0; i < 128; ++i) sum += "+1";  // 257 nodes
    // The texts are std::string because some are built at run time. Rows that expect "" sit
    // exactly on a limit and must pass: "-" with 127 additions has 1 + 255 = 256 nodes.
    const std::pair<std::string, std::string_view> cases[] = {
        {std::string(1001, '@'), "한도를 넘었다: 식 길이 또는 입력 수 초과"},
        {std::string(999, ' ') + "1", ""},
        {deep + "1" + std::string(32, ')'), "한도를 넘었다: 식이 32단계보다 깊다"},
        {deep.substr(1) + "1" + std::string(31, ')'), ""},
        {minus + "1", "한도를 넘었다: 식이 32단계보다 깊다"},
        {minus.substr(1) + "1", ""},
        {sum, "한도를 넘었다: 식 마디가 256개를 넘는다"},
        {"-" + sum.substr(2), ""},
        {"1 + 1e", "식 4번째 바이트: 지수 뒤에 숫자가 없다"},
        {"1e400", "식 0번째 바이트: 수가 너무 크다"},
        {"a = 1", "식 2번째 바이트: 대입(=)은 쓸 수 없다. 같은지 보려면 ==를 쓴다"},
        {"T", "식 0번째 바이트: 쓸 수 없는 글자 T"},
        {"( é", "식 2번째 바이트: 쓸 수 없는 글자 é"},
        {"2 ^ 3", "식 2번째 바이트: 쓸 수 없는 글자 ^"},
        {".", "식 0번째 바이트: 쓸 수 없는 글자 ."},
        {"", "식 0번째 바이트: 식이 끝나기 전에 값이 와야 한다"},
        {"   ", "식 3번째 바이트: 식이 끝나기 전에 값이 와야 한다"},
        {"1 + * 2", "식 4번째 바이트: * 자리에 값이 와야 한다"},
        {"1 ? 2 3", "식 6번째 바이트: :이(가) 와야 한다"},
        {"(1 2", "식 3번째 바이트: )이(가) 와야 한다"},
        {"min(1 2)", "식 6번째 바이트: ,이(가) 와야 한다"},
        {"1 < 2 < 3", "식 6번째 바이트: 비교는 한 번만 쓴다. &&로 잇는다"},
        {"sin", "식 0번째 바이트: sin은(는) 함수다. 괄호와 인자를 붙인다"},
        {"a == 1", "식 0번째 바이트: 모르는 이름 a. inputs에 적은 이름이나 t, frame, fps, value, pi를 쓴다"},
        {"1 + foo(1)", "식 4번째 바이트: 모르는 함수 foo"},
        {"random(1, 2)", "식 0번째 바이트: random의 인자 수 2이(가) 맞지 않다"},
        {"ease(t, 0, 1, 2)", "식 0번째 바이트: ease의 인자 수 4이(가) 맞지 않다"},
        {"min(1,2,3,4,5,6,7,8,9)", "식 0번째 바이트: min의 인자 수 9이(가) 맞지 않다"},
        {"sin()", "식 0번째 바이트: sin의 인자 수 0이(가) 맞지 않다"},
        {"value_at(1, 2)", "식 9번째 바이트: value_at의 첫 인자는 inputs의 이름이다"},
        {"value_at(a, 2)", "식 9번째 바이트: value_at의 첫 인자 a은(는) inputs에 없다"},
        {"1.2.3", "식 3번째 바이트: 식이 끝나야 할 곳에 글자가 더 있다"},
        {"2t", "식 1번째 바이트: 식이 끝나야 할 곳에 글자가 더 있다"},
        {"wiggle(2, 10, 0)", "한도를 넘었다: wiggle 옥타브 0: 1~10의 정수"},
        {"1 + wiggle(2, 10, 2.5)", "한도를 넘었다: wiggle 옥타브 2.5: 1~10의 정수"},
    };
    for (const auto& [text, expected] : cases) EXPECT_EQ(error_of(text), expected) << text;
}

TEST(Expression, Inputs) {
    const std::string_view names[] = {"speed", "other"};
    auto expr = parse_anim_expr("speed + value_at(speed, 5)", names);
    ASSERT_TRUE(expr);
    ExprInputs source = [](uint64_t, double time) -> Result<double, AnimError> { return time * 10; };
    // speed is read at t = 2 and at 5, which gives 20 + 50.
    EXPECT_EQ(eval_anim_expr(*expr, {.inputs = &source, .t = 2}), 70);
    EXPECT_EQ(error_of("value_at(speed, 1/0)", names), "시각이 유한한 수가 아니다: inf");
    // Both operands fail here. The left one is evaluated first, so its error is reported and not
    // the bad time.
    EXPECT_EQ(error_of("other + value_at(speed, 1/0)", names), "키가 없는 채널이다");
}

}  // namespace
}  // namespace stage
