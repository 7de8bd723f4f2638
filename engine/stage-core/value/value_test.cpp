/*
 * Tests hex colours, rounding and clamping, the stored form, equality, and the two tests on
 * numbers. Several cases turn on NaN and negative zero, which plain equality can't judge, so these
 * are examined with isnan and signbit.
 */
#include "stage-core/value/value.h"

#include <gtest/gtest.h>

#include <cmath>

namespace stage {
namespace {

// The byte 80 in hex, and also the step to which 0.5 rounds.
const float half = 128.0f / 255;

TEST(Value, ReadsColoursOfSixOrEightDigits) {
    EXPECT_EQ(parse_color_hex("#ff8000"), (Rgba{1, half, 0, 1}));
    EXPECT_EQ(parse_color_hex("#FfFfFf80"), (Rgba{1, 1, 1, half}));
    // The error must be the whole input. "#ffffff0" fails by its length, while "#gg0000" and
    // "#-10000" have a valid length and fail at a digit.
    for (const char* text :
         {"", "#fff", "#ffff", "ffffff", "#ffffff0", "#ffffff ", "#gg0000", "#ff00가", "#-10000"}) {
        EXPECT_EQ(parse_color_hex(text).error(), text);
    }
    // 1.5 is capped to ff, 0.5 rounds to 80, and -1 becomes 00.
    EXPECT_EQ(color_hex({1.5f, 0.5f, -1, 0}), "#ff800000");
}

TEST(Value, RoundsAndClampsColours) {
    Rgba odd = {0.5f, 1.2f, -0.3f, NAN};
    EXPECT_EQ(quantize_color_8bit(odd), (Rgba{half, 1, 0, 0}));
    // Compared by component, since a colour with NaN in it doesn't even equal itself.
    Rgba clamped = clamp_color_unit(odd);
    EXPECT_EQ(clamped.g, 1);
    EXPECT_TRUE(std::isnan(clamped.a));
}

TEST(Value, StoresWithoutNegativeZeroAndInColourSteps) {
    // Negative zeros sit in the point's x and in the y of its first handle, so both position and
    // handles are covered.
    PropValue path = PathValue{true, {{{-0.0, 1}, {0, -0.0}, {}}}};
    PathValue stored = std::get<PathValue>(prop_value_canonical_copy(path));
    EXPECT_FALSE(std::signbit(stored.points[0].pos.x) || std::signbit(stored.points[0].handle_in.y));
    EXPECT_TRUE(stored.closed);
    EXPECT_FALSE(std::signbit(std::get<double>(prop_value_canonical_copy(-0.0))));
    EXPECT_EQ(prop_value_canonical_copy(GradientValue{{{0.5, {0.5f, 0, 0, 1}}}}),
              PropValue(GradientValue{{{0.5, {half, 0, 0, 1}}}}));
}

TEST(Value, EqualsAsNumbersDo) {
    EXPECT_EQ(PropValue(0.0), PropValue(-0.0));
    EXPECT_NE(PropValue(double(NAN)), PropValue(double(NAN)));
    EXPECT_NE(PropValue(1.0), PropValue(true));
    EXPECT_NE(PropValue(PathValue{true, {}}), PropValue(PathValue{false, {}}));
}

TEST(Value, TellsOutsizedAndEndlessNumbers) {
    // Puts the number in the last coordinate of the only point, so a test that skipped the handles
    // would miss it.
    auto path = [](double x) { return PathValue{false, {{{}, {}, {0, x}}}}; };
    auto gradient = [](double offset, float red) { return GradientValue{{{offset, {red, 0, 0, 1}}}}; };
    struct {
        PropValue value;
        bool finite, in_range;
    } cases[] = {
        {1e9, true, true},
        {-1e10, true, false},
        {double(NAN), false, false},
        {path(1e9), true, true},
        {path(2e9), true, false},
        {path(-INFINITY), false, false},
        {gradient(5, 0), true, true},
        {gradient(0, NAN), false, true},  // this limit doesn't apply to colours
        {Rgba{INFINITY, 0, 0, 1}, false, true},
        {std::string("a"), true, true},
        {true, true, true},
    };
    for (const auto& c : cases) {
        // The pointer difference is the row's index, printed on failure.
        EXPECT_EQ(prop_value_is_finite(c.value), c.finite) << &c - cases;
        EXPECT_EQ(prop_value_points_in_range(c.value), c.in_range) << &c - cases;
    }
}

}  // namespace
}  // namespace stage
