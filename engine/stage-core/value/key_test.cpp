/*
 * Pins down the rules for interpolations, for keys and for lookups by time. Tables of cases run
 * through a loop, and refusals are compared as whole messages, so a change of wording or of check
 * order shows up here. The first three tests take single interpolations; the last two take lists
 * of keys, where neighbours matter as well.
 */
#include "stage-core/value/key.h"

#include <gtest/gtest.h>

#include <cmath>

namespace stage {
namespace {

// An optional left out of a row stays empty, while a zero counts as given: linear with x1 = 0 is
// refused. A missing field is named before a superfluous one, so bezier with dv1 but no y1
// complains about y1.
TEST(Interp, NeedsExactlyTheFieldsOfItsType) {
    struct {
        InterpFields fields;
        const char* wanted;
    } cases[] = {
        {{.type = "Linear"},
         "모르는 방법이다: Linear. hold, linear, smooth, bezier, value_curve, elastic, spring, spring_fit "
         "가운데 하나를 "
         "쓴다"},
        {{.type = "linear", .x1 = 0}, "linear에는 x1 칸을 쓰지 않는다"},
        {{.type = "bezier", .x1 = 0, .x2 = 1, .dv1 = 1}, "bezier에는 y1 칸이 있어야 한다"},
        {{.type = "elastic", .amplitude = 1, .period = 1}, "elastic에는 ease 칸이 있어야 한다"},
        {{.type = "spring_fit", .ease = Ease::In, .bounce = 1}, "spring_fit에는 ease 칸을 쓰지 않는다"},
    };
    for (const auto& c : cases) EXPECT_EQ(interp_from_fields(c.fields).error(), c.wanted);
}

// The members of any one value differ from each other, so a swap on the way out or back would
// break the equality.
TEST(Interp, SurvivesItsFields) {
    const Interp all[] = {interp::Hold{},
                          interp::Linear{},
                          interp::Smooth{},
                          interp::Bezier{0.1, 2, 0.3, 4},
                          interp::ValueCurve{0.1, 2, 0.3, 4},
                          interp::Elastic{1, 2, Ease::InOut},
                          interp::Spring{1, 2, 3, 4},
                          interp::SpringFit{0.5}};
    for (const Interp& interp : all) EXPECT_EQ(interp_from_fields(interp_to_fields(interp)), interp);
}

// The ranges of x1 and x2 are judged before y1 and y2 are tested for being finite: {0, NAN, -1, 0}
// names x2, not y1. A spring velocity of exactly -1e6 passes, but a bounce of exactly 1 doesn't.
TEST(Interp, ParametersHaveBounds) {
    constexpr auto number = ValueKind::Number;
    struct {
        Interp interp;
        ValueKind kind;
        const char* wanted;
    } cases[] = {
        {interp::Bezier{0, -3, 1, 5}, number, ""},
        {interp::Bezier{1.2, NAN, -1, 0}, number, "x1은(는) 0~1이어야 한다: 1.2"},
        {interp::Bezier{0, NAN, -1, 0}, number, "x2은(는) 0~1이어야 한다: -1"},
        {interp::Bezier{0, NAN, 1, 0}, number, "y1이(가) 유한한 수가 아니다"},
        {interp::ValueCurve{0, 1, 1, INFINITY}, number, "dv2이(가) 유한한 수가 아니다"},
        {interp::ValueCurve{0, 1, 1, 1}, ValueKind::Color, "value_curve는 숫자 채널에만 쓸 수 있다"},
        {interp::Elastic{0.5, 1, {}}, number, "amplitude는 1 이상이어야 한다: 0.5"},
        {interp::Elastic{1, 0, {}}, number, "period는 0보다 커야 한다: 0"},
        {interp::Spring{1, 1, 0, -1e6}, number, ""},
        {interp::Spring{0, 1, 0, 0}, number, "mass은(는) 0.000001 이상 1000000 이하의 수여야 한다: 0"},
        {interp::Spring{1, 1, 1, NAN}, number,
         "velocity은(는) -1000000 이상 1000000 이하의 수여야 한다: NaN"},
        {interp::SpringFit{1}, number, "bounce는 0 이상 1 미만이어야 한다: 1. 1(감쇠 없음)은 spring을 쓴다"},
        {interp::SpringFit{0}, number, ""},
        {interp::Linear{}, ValueKind::Bool, "참거짓 채널에는 hold만 쓸 수 있다"},
        {interp::Hold{}, ValueKind::Text, ""},
    };
    for (const auto& c : cases) {
        auto checked = check_interp_params(c.interp, c.kind);
        EXPECT_EQ(checked ? "" : checked.error(), c.wanted);
    }
}

// The interpolation of the earlier key decides what a pair may do: paths of 4 and 5 points are
// refused under linear and pass under hold. The last key's parameters are checked too, though no
// key follows it.
TEST(Keys, AreCheckedOneAfterTheOther) {
    auto path = [](size_t points) { return PathValue{false, std::vector<PathPoint>(points)}; };
    const std::string path_reason = "키 0: 닫힘 또는 정점 수가 다른 경로 사이는 hold만 쓸 수 있다";
    struct {
        std::vector<Key> keys;
        ValueKind kind;
        std::string wanted;
    } cases[] = {
        {{}, ValueKind::Number, ""},
        {{{0, 1.0}, {0.000002, 1.0}, {1e7, 1.0}}, ValueKind::Number, ""},
        {{{10000001, 1.0}}, ValueKind::Number, "키 0: 시각은 절대값 1e7초 이하의 유한한 수여야 한다"},
        {{{NAN, 1.0}}, ValueKind::Number, "키 0: 시각은 절대값 1e7초 이하의 유한한 수여야 한다"},
        {{{0, 1.0}, {0.0000005, 1.0}},
         ValueKind::Number,
         "키 1: 앞 키보다 뒤에 있어야 한다(이 키 0.0000005초, 앞 키 0초)"},
        {{{0, true}}, ValueKind::Number, "키 0: 값이 참거짓인데 이 속성은 숫자을(를) 받는다"},
        {{{0, 1e10}}, ValueKind::Number, "키 0: 값이 한도를 벗어나거나 형식이 잘못되었다"},
        {{{0, GradientValue{}}}, ValueKind::Gradient, "키 0: 값이 한도를 벗어나거나 형식이 잘못되었다"},
        {{{0, path(4), interp::Linear{}}, {1, path(5)}}, ValueKind::Path, path_reason},
        {{{0, path(4), interp::Hold{}}, {1, path(5)}}, ValueKind::Path, ""},
        {{{0, path(4), interp::SpringFit{2}}},
         ValueKind::Path,
         "키 0: bounce는 0 이상 1 미만이어야 한다: 2. 1(감쇠 없음)은 spring을 쓴다"},
    };
    for (const auto& c : cases) {
        auto checked = check_key_interps(c.keys, c.kind);
        EXPECT_EQ(checked ? "" : fmt_key_error(checked.error()), c.wanted);
    }
}

// The tolerance reaches to both sides of a key. 0.9999995 is 5e-7 before the first key and still
// finds it in both lookups; 1.000002 is 2e-6 past it, so only the lookup backwards returns index
// 0.
TEST(Keys, AreFoundWithinAMillionthOfASecond) {
    const std::vector<Key> keys = {{1, 0.0}, {2, 0.0}};
    struct {
        double time;
        std::optional<size_t> before, at;
    } cases[] = {{0.999998, {}, {}}, {0.9999995, 0, 0}, {1.0000005, 0, 0}, {1.000002, 0, {}}, {9, 1, {}}};
    for (const auto& c : cases) {
        EXPECT_EQ(key_index_at_or_before(keys, c.time), c.before) << c.time;
        EXPECT_EQ(find_key_at_time(keys, c.time), c.at) << c.time;
    }
    EXPECT_EQ(find_key_at_time({}, 0), std::nullopt);
}

}  // namespace
}  // namespace stage
