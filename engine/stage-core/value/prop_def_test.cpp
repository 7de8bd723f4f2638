/*
 * Tests the checks on property definitions, the checks on values, clamping, and the debug form of
 * errors. The first two run tables of cases and compare whole messages, so they also fix which
 * rule is reported when a case breaks several. The debug test covers key errors as well as value
 * errors, and compares the exact layout of their fields.
 */
#include "stage-core/value/prop_def.h"

#include <gtest/gtest.h>

#include <cmath>

#include "stage-core/value/debug.h"

namespace stage {
namespace {

// A definition only views its choices, so these arrays have static storage and outlive the
// definitions that use them.
constexpr std::string_view a_and_b[] = {"a", "b"}, repeated[] = {"a", "a"};

std::string message(const Result<void, std::string>& checked) {
    return checked ? "" : checked.error();
}

// Some rows break two rules to show which is reported. A Bool with the range 1~0 is refused for
// having a range at all, not for the reversed ends. A range of 0~0 is fine, as both ends are
// inclusive.
TEST(PropDef, ChecksItsOwnTable) {
    struct {
        PropDef def;
        const char* wanted;
    } cases[] = {
        {{.name = "position.x", .default_value = 0.0, .range = PropRange{0, 0}}, ""},
        {{.name = "a_b.c_d", .default_value = 0.0}, ""},
        {{.name = "a..b", .default_value = 0.0}, R"("a..b": 이름에 쓸 수 없는 글자가 있다)"},
        {{.name = "Opacity", .default_value = 0.0}, R"("Opacity": 이름에 쓸 수 없는 글자가 있다)"},
        {{.name = "", .default_value = 0.0}, R"("": 이름에 쓸 수 없는 글자가 있다)"},
        {{.name = "x", .default_value = 0.0, .range = PropRange{1, 0}}, "x: 범위가 틀렸다(1~0)"},
        {{.name = "x", .kind = ValueKind::Bool, .default_value = false, .range = PropRange{1, 0}},
         "x: 숫자가 아닌 속성에는 범위를 두지 않는다"},
        {{.name = "x", .default_value = 0.0, .choices = repeated},
         "x: 글이 아닌 속성에는 고를 수 있는 값을 두지 않는다"},
        {{.name = "x", .kind = ValueKind::Text, .default_value = "a", .choices = repeated},
         "x: 고를 수 있는 값이 겹친다: a"},
        {{.name = "x", .default_value = 2.0, .range = PropRange{0, 1}},
         "기본값이 틀렸다. x: 2은(는) 범위 0~1를 벗어난다"},
    };
    for (const auto& c : cases) EXPECT_EQ(message(check_prop_def(c.def)), c.wanted);
}

TEST(PropDef, ChecksValuesInOrder) {
    // No default is set in these definitions. That doesn't matter here, because checking a value
    // reads only the name, kind, range and choices.
    const PropDef number = {.name = "n", .range = PropRange{0, 1}};
    const PropDef color = {.name = "c", .kind = ValueKind::Color};
    const PropDef text = {.name = "t", .kind = ValueKind::Text, .choices = a_and_b};
    const PropDef gradient = {.name = "g", .kind = ValueKind::Gradient};
    // Each stop gets the default colour, opaque black, which is within limits, so only the offsets
    // can cause a refusal.
    auto stops = [](std::initializer_list<double> offsets) {
        GradientValue value;
        for (double offset : offsets) value.stops.push_back({offset, {}});
        return value;
    };
    struct {
        // A reference, so the definitions above must live as long as the table.
        const PropDef& def;
        PropValue value;
        const char* wanted;
    } cases[] = {
        {number, 1.0, ""},
        {number, true, "n: 값이 참거짓인데 이 속성은 숫자을(를) 받는다"},
        {number, double(NAN), "n: 값이 유한한 수가 아니다"},
        {number, 1e10, "n: 숫자의 절대값은 1000000000 이하여야 한다"},
        {number, 2.0, "n: 2은(는) 범위 0~1를 벗어난다"},
        {color, Rgba{1.5f, 0, 0, 1}, "c: 색의 각 성분은 0~1이어야 한다: [1.5, 0.0, 0.0, 1.0]"},
        {text, std::string("b"), ""},
        {text, std::string("c\""), R"(t: "c\""은(는) 고를 수 없다. a, b 가운데 하나다)"},
        {gradient, stops({1}), ""},
        {gradient, stops({0.5, 0.5, 1}), ""},
        {gradient, stops({}), "g: 그러데이션에는 멈춤이 하나 이상 있어야 한다"},
        {gradient, stops({0, 1.5}), "g: 멈춤 1의 offset 1.5이(가) 0~1을 벗어난다"},
        {gradient, stops({0.5, 0.25}),
         "g: 멈춤 1의 offset 0.25이(가) 앞 멈춤 0.5보다 작다. 오름차순으로 적는다"},
        {gradient, GradientValue{{{0, {0, 0, 0, 2}}}}, "g: 멈춤 0의 색 성분은 0~1이어야 한다"},
    };
    for (const auto& c : cases) {
        auto checked = check_prop_value(c.def, c.value);
        EXPECT_EQ(checked ? "" : fmt_value_error(checked.error()), c.wanted);
    }
}

// The colour is clamped though no range is given: 2 becomes 1 and -1 becomes 0, while 0.5 stays.
TEST(PropDef, ClampsSampledValues) {
    EXPECT_EQ(clamp_prop_value_to_def(5.0, PropRange{0, 1}), PropValue(1.0));
    EXPECT_EQ(clamp_prop_value_to_def(5.0, {}), PropValue(5.0));
    EXPECT_EQ(clamp_prop_value_to_def(Rgba{2, -1, 0.5f, 1}, {}), PropValue(Rgba{1, 0, 0.5f, 1}));
}

// The last argument chooses the layout: false gives one line, true puts each field and list item
// on its own indented line with a trailing comma.
TEST(Debug, ShowsErrorsWithTheirFields) {
    EXPECT_EQ(debug_key_error({2, KeyError::NotAscending{1.5, 2}}, false),
              "NotAscending { index: 2, time: 1.5, previous: 2.0 }");
    EXPECT_EQ(debug_value_error({"p", ValueError::WrongKind{ValueKind::Number, ValueKind::Text}}, false),
              R"(WrongKind { prop: "p", expected: Number, found: Text })");
    // Components must be printed with the digits of a float. Widened to double first, 1.1f would
    // show as 1.10000002 and more digits.
    EXPECT_EQ(debug_value_error({"p", ValueError::ColorOutOfRange{{1.1f, 0, 0, 1e-5f}}}, false),
              R"(ColorOutOfRange { prop: "p", components: [1.1, 0.0, 0.0, 1e-5] })");
    EXPECT_EQ(
        debug_value_error({"p", ValueError::NotAChoice{"a", {"b", "c"}}}, true),
        "NotAChoice {\n    prop: \"p\",\n    value: \"a\",\n    choices: [\n        \"b\",\n        \"c\",\n"
        "    ],\n}");
}

}  // namespace
}  // namespace stage
