/*
 * Tests how animated keys become values: the time tolerance, the interpolations, the Bezier
 * solver, kinds other than numbers, clamping into a range, and the wording of errors. The number
 * tests use two keys that go from 0 at second 1 to 10 at second 2, so a sample at 1 + u, divided
 * by 10, is the progress of the curve at u. Each of those samples is taken both with and without
 * the checks, and the test fails if the two differ.
 */
#include <gmock/gmock.h>

#include <cmath>
#include <limits>

#include "stage-anim/curve/bezier_time.h"
#include "stage-anim/curve/response.h"
#include "stage-anim/sample/blend.h"
#include "stage-anim/sample/checked.h"
#include "stage-anim/sample/limits.h"

namespace stage {
namespace {

constexpr double nan = std::numeric_limits<double>::quiet_NaN();

// It has no range, so nothing is clamped and the checked result can be compared exactly with that
// of sample_keys, even where a curve overshoots.
const PropDef& number_def() {
    static const PropDef def{.name = "x", .kind = ValueKind::Number, .default_value = 0.0};
    return def;
}

std::vector<Key> ramp(Interp interp) {
    return {{1, 0.0, interp}, {2, 10.0, interp::Linear{}}};
}

// An error fails the test and then counts as no value, which is also the regular result for a
// channel without keys.
std::optional<PropValue> eval(std::span<const Key> keys, const PropDef& def, double time) {
    auto value = eval_channel_at(keys, def, time);
    EXPECT_TRUE(value) << fmt_anim_error(value.error());
    return value.value_or(std::nullopt);
}

// The keys must not be empty, since the found sample is dereferenced.
double sample(std::span<const Key> keys, double time) {
    Sample found = sample_keys(keys, time);
    EXPECT_EQ(eval(keys, number_def(), time), *found) << "at " << time;
    return std::get<double>(*found);
}

TEST(Sampling, FindsTheSegmentWithATolerance) {
    std::vector<Key> line = ramp(interp::Linear{}), hold = ramp(interp::Hold{});
    EXPECT_EQ(sample(line, 1.5), 5);
    EXPECT_EQ(sample(line, 0), 0);
    EXPECT_EQ(sample(line, 3), 10);
    // Half a microsecond before the second key the line would be at 9.999995, but the key already
    // counts as reached. Just after a key nothing snaps: 5e-7 s past the first gives 10 * 5e-7 =
    // 5e-6.
    EXPECT_EQ(sample(line, 2 - 5e-7), 10);
    EXPECT_NEAR(sample(line, 1 + 5e-7), 5e-6, 1e-12);
    EXPECT_EQ(sample(hold, 2 - 2e-6), 0);
    EXPECT_EQ(sample(hold, 2 - 5e-7), 10);
    EXPECT_FALSE(sample_keys({}, 1));
    EXPECT_EQ(eval({}, number_def(), 1), std::optional<PropValue>());
}

TEST(Sampling, EveryInterpolationOfNumbers) {
    struct Case {
        Interp interp;
        double u, expected, tolerance = 1e-9;
    };
    // Elastic Out at 0.1 is 1 + 2^-1 * sin(30°) = 1.25, and In at 0.9 mirrors it: 1 - 1.25. The
    // heights of a ValueCurve are offsets from the key at their own end, so 10/3 and 10 - 10/3 lie
    // on the straight line. The spring with damping 2 is still near 1.34 when the segment ends,
    // yet gives exactly 1 there because the second key takes over.
    const Case cases[] = {
        {interp::Smooth{}, 0.5, 0.5, 0},
        {interp::Bezier{0.3, 0.3, 0.6, 0.6}, 0.123, 0.123},
        {interp::Bezier{0, 0, 0, 1}, 1e-9, 3e-6, 1e-6},  // time stands still at the start
        {interp::ValueCurve{1.0 / 3, 10.0 / 3, 2.0 / 3, -10.0 / 3}, 0.7, 0.7},
        {interp::ValueCurve{1.0 / 3, 0, 2.0 / 3, 0}, 0.1, 0.028},
        {interp::Elastic{1, 0.3, Ease::Out}, 0.1, 1.25},
        {interp::Elastic{1, 0.3, Ease::In}, 0.9, -0.25},
        {interp::Elastic{1, 0.3, Ease::InOut}, 0.5, 0.5},
        {interp::SpringFit{0}, 0.99, 1, 0.0011},
        {interp::SpringFit{0.5}, 0.999999, 1, 0.001},
        {interp::Spring{1, 100, 2, 0}, 0.9, 1.34, 0.01},
        {interp::Spring{1, 100, 2, 0}, 1, 1, 0},
        {interp::Spring{1, 100, 20, 0}, 0.1, 1 - 2 * std::exp(-1)},  // critically damped
        {interp::Spring{1, 100, 52, 0}, 0.5,
         1 - 25.0 / 24 * std::exp(-1) + std::exp(-25) / 24},  // roots 2 and 50
    };
    for (const Case& c : cases) {
        EXPECT_NEAR(sample(ramp(c.interp), 1 + c.u) / 10, c.expected, c.tolerance + 1e-12)
            << c.interp.index() << " at " << c.u;
    }
}

// With x1 = 1 and x2 = 0 the time is 4s³ - 6s² + 3s, which is flat at s = 0.5: a step d from there
// changes it by only 4d³. For d = 2^-20 that is 2^-58, too little to show in a double near 0.5,
// hence the exact residual.
TEST(Sampling, TheTimeOfABezierIsSolvedEverywhere) {
    for (double x1 : {0.0, 0.2, 0.42, 1.0}) {
        for (double x2 : {0.0, 0.58, 0.9, 1.0}) {
            for (double u : {1e-12, 1e-6, 0.1, 0.25, 0.5, 0.5 + 1e-9, 0.9, 1 - 1e-9}) {
                double s = solve_bezier_x(x1, x2, u);
                EXPECT_NEAR(bezier_unit(x1, x2, s), u, 1e-14) << x1 << " " << x2 << " " << u;
            }
        }
    }
    EXPECT_EQ(solve_bezier_x(0.4, 0.6, nan), 0);
    EXPECT_EQ(solve_bezier_x(0.4, 0.6, 2), 1);
    // At the double root of x1 = 1, x2 = 0 the plain residual is 0 or just noise.
    EXPECT_EQ(bezier_x_residual_exact(1, 0, 0.5 + 0x1p-20, 0.5), 0x1p-58);
}

TEST(Sampling, OtherKinds) {
    // Plain colours are blended channel by channel without premultiplying, so the blue of the
    // transparent colour counts for half at the middle.
    const Rgba red{1, 0, 0, 1}, clear_blue{0, 0, 1, 0};
    std::vector<Key> colors{{0, red, interp::Linear{}}, {1, clear_blue, {}}};
    EXPECT_EQ(*sample_keys(colors, 0.5), PropValue(Rgba{0.5, 0, 0.5, 0.5}));

    // The flag and the number of points come from the first path; the extra point of the second is
    // ignored.
    PathValue line{true, {{{0, 0}, {1, 1}, {2, 2}}}}, moved{false, {{{2, 4}, {1, 1}, {0, 0}}, {}}};
    EXPECT_EQ(*sample_keys(std::vector<Key>{{0, line, interp::Linear{}}, {1, moved, {}}}, 0.5),
              PropValue(PathValue{true, {{{1, 2}, {1, 1}, {1, 1}}}}));

    std::vector<Key> texts{{0, std::string("a"), interp::Linear{}}, {1, std::string("b"), {}}};
    // Text can't be blended, so it holds until the next key. Comparing addresses shows that the
    // sample refers to the key's own value instead of a copy.
    EXPECT_EQ(sample_keys(texts, 0.9).get(), &texts[0].value);

    // A stop missing in one list is blended premultiplied: transparent black doesn't darken the red.
    std::vector<GradientStop> two{{0, red}, {1, {0, 0, 0, 0}}}, three{{0, red}, {0.5, red}, {1, red}};
    EXPECT_EQ(interp_gradient(two, three, 0),
              (std::vector<GradientStop>{{0, red}, {0.5, {1, 0, 0, 0.5}}, {1, {0, 0, 0, 0}}}));
    // Stops at the same offset keep their order, and crossing ones never fall behind each other.
    std::vector<GradientStop> hard{{0.5, red}, {0.5, clear_blue}};
    EXPECT_EQ(resample_stops(hard, std::vector{0.2, 0.5, 0.5, 0.5, 0.9}),
              (std::vector<GradientStop>{
                  {0.2, red}, {0.5, red}, {0.5, clear_blue}, {0.5, clear_blue}, {0.9, clear_blue}}));
    std::vector<GradientStop> early{{0.8, red}, {0.9, red}}, late{{0, red}, {0, red}};
    // At p = 2 the offsets would be -0.8 and -0.9, out of range and in the wrong order; at p = -1
    // they would be 1.6 and 1.8.
    for (double p : {-1.0, 0.5, 2.0}) {
        auto stops = interp_gradient(early, late, p);
        EXPECT_LE(stops[0].offset, stops[1].offset);
        EXPECT_TRUE(stops[0].offset >= 0 && stops[1].offset <= 1);
    }
}

TEST(Sampling, StaysInTheDomain) {
    PropDef def = number_def();
    def.range = PropRange{0, 8};
    def.default_value = 0.0;
    std::vector<Key> keys = ramp(interp::Elastic{1, 0.3, Ease::Out});
    // The curve is at 12.5 here. Below, even the second key's own value of 10 is clamped.
    EXPECT_EQ(eval(keys, def, 1.1), std::optional<PropValue>(8.0));
    EXPECT_EQ(eval(keys, def, 2), std::optional<PropValue>(8.0));

    PropDef gradient{.name = "g", .kind = ValueKind::Gradient, .default_value = GradientValue{{{0, {}}}}};
    GradientValue dark{{{0, {0, 0, 0, 1}}}}, light{{{0, {1, 1, 1, 1}}}};
    std::vector<Key> gradients{{0, dark, interp::Elastic{1, 0.3, Ease::Out}}, {1, light, {}}};
    EXPECT_EQ(eval(gradients, gradient, 0.1), std::optional<PropValue>(light));
}

TEST(Sampling, Errors) {
    PropDef bad = number_def();
    bad.name = "X";
    auto text = [](std::span<const Key> keys, const PropDef& def, double time) {
        auto value = eval_channel_at(keys, def, time);
        return value ? "" : fmt_anim_error(value.error());
    };
    std::vector<Key> line = ramp(interp::Linear{});
    std::vector<Key> far = line, twice = line, steep = ramp(interp::Bezier{0, 2, 1, 1});
    // This key is far from the sampled time, yet it is reported: the whole channel is checked, not
    // just the segment in use.
    far[1].time = 2e7;
    twice[1].time = 1;
    // The control point's height is relative to the change of value, so 2 * 1e9 is over the limit
    // although both keys are within it.
    steep[1].value = 1e9;
    std::vector<Key> large = ramp(interp::Smooth{}), path{{0, PathValue{false, {{{0, -2e9}, {}, {}}}}, {}}};
    large[1].value = 2e9;

    EXPECT_EQ(text(line, number_def(), nan), "시각이 유한한 수가 아니다: NaN");
    EXPECT_EQ(text(line, number_def(), 2e7), "시각 20000000이(가) 한도 ±10000000를 넘는다");
    EXPECT_EQ(text(line, number_def(), -1e7), "");
    EXPECT_EQ(text(far, number_def(), 0), "키 시각 20000000이(가) 한도 ±10000000를 넘는다");
    EXPECT_EQ(text(twice, number_def(), 0), "키 1: 앞 키보다 뒤에 있어야 한다(이 키 1초, 앞 키 1초)");
    EXPECT_EQ(text(steep, number_def(), 0), "곡선 제어점 2000000000이(가) 한도 ±1000000000를 넘는다");
    EXPECT_EQ(text(large, number_def(), 0), "곡선 제어점 2000000000이(가) 한도 ±1000000000를 넘는다");
    EXPECT_EQ(text(path, number_def(), 0), "숫자 값 -2000000000이(가) 한도 ±1000000000를 넘는다");
    EXPECT_THAT(text(line, bad, 0), testing::StartsWith("속성 정의가 틀렸다. \"X\": "));
    // A value curve may go beyond the range of a double.
    std::vector<Key> wild = ramp(interp::Elastic{1e308, 0.3, Ease::Out});
    // The overshoot is multiplied by the change of value, and 1e308 times 1e9 overflows to
    // infinity.
    wild[1].value = 1e9;
    EXPECT_EQ(text(wild, number_def(), 1.25), "1.25초의 값이 유한한 수가 아니다");
}

}  // namespace
}  // namespace stage
