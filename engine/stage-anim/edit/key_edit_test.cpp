/*
 * Tests inserting and removing keys, first on random channels and then on small cases with known
 * results. The random test inserts a key, measures the change with its own sampling, and if the
 * curve counts as kept, removes the key again and expects the old curve back. The other tests pin
 * down exact interpolations, reported errors, messages and tangent modes. RandomChannels carries
 * one generator through all rounds, so each round depends on the draws before it.
 */
#include "stage-anim/edit/key_edit.h"

#include <gmock/gmock.h>

#include <cmath>
#include <random>

#include "stage-anim/sample/checked.h"

namespace stage {
namespace {

PropDef def_of(ValueKind kind) {
    // Indexed by the kind, so the order must match ValueKind.
    const PropValue defaults[] = {false, 0.0, Rgba{}, "", PathValue{}, GradientValue{{{0, {}}}}};
    return {.name = "x", .kind = kind, .default_value = defaults[int(kind)]};
}

std::string error_of(const Result<KeyEditResult, AnimError>& result) {
    return result ? "" : fmt_anim_error(result.error());
}

void expect_near(const Interp& interp, const interp::Bezier& expected, double tolerance = 1e-9) {
    const auto* bezier = std::get_if<interp::Bezier>(&interp);
    // A failed ASSERT leaves only this helper. That avoids reading through a null pointer, while
    // the calling test goes on.
    ASSERT_TRUE(bezier) << interp.index();
    EXPECT_NEAR(bezier->x1, expected.x1, tolerance);
    EXPECT_NEAR(bezier->y1, expected.y1, tolerance);
    EXPECT_NEAR(bezier->x2, expected.x2, tolerance);
    EXPECT_NEAR(bezier->y2, expected.y2, tolerance);
}

// Makes channels of every kind, with handles that never pull time backward.
class RandomChannels {
  public:
    double number(double low, double high) { return std::uniform_real_distribution(low, high)(random_); }
    // Returns 0 to count - 1, so the count must be at least 1.
    int choice(int count) { return std::uniform_int_distribution(0, count - 1)(random_); }

    Interp interp(ValueKind kind) {
        double x1 = number(0, 1), x2 = number(x1, 1);
        // Only numbers get an eighth choice, the value curve in the default branch, because its
        // handles are offsets in value.
        switch (choice(kind == ValueKind::Number ? 8 : 7)) {
            case 0:
                return interp::Hold{};
            case 1:
                return interp::Linear{};
            case 2:
                return interp::Smooth{};
            case 3:
                return interp::Bezier{x1, number(-1, 2), x2, number(-1, 2)};
            case 4:
                return interp::Elastic{number(1, 2), number(0.2, 1), Ease(choice(3))};
            case 5:
                return interp::Spring{1, number(10, 200), number(0, 40), number(-3, 3)};
            case 6:
                return interp::SpringFit{number(0, 0.9)};
            default:
                return interp::ValueCurve{x1, number(-50, 50), x2, number(-50, 50)};
        }
    }
    Rgba color() {
        // Keys start with colours that 8 bits can show, so rounding enters only through the edit.
        return quantize_color_8bit(
            {float(number(0, 1)), float(number(0, 1)), float(number(0, 1)), float(number(0, 1))});
    }
    PropValue value(ValueKind kind) {
        switch (kind) {
            case ValueKind::Bool:
                return choice(2) == 1;
            case ValueKind::Number:
                // One number in five is 0, which makes equal neighbours likely enough to be
                // covered.
                return choice(5) ? number(-100, 100) : 0.0;
            case ValueKind::Color:
                return color();
            case ValueKind::Text:
                return std::string(1, char('a' + choice(3)));
            case ValueKind::Path:
                // Each path is closed and has two points, so any two of them can be compared and
                // blended point by point.
                return PathValue{true, {{{number(-9, 9), number(-9, 9)}, {}, {1, 0}}, {}}};
            case ValueKind::Gradient:
                break;
        }
        return GradientValue{{{0, color()}, {number(0, 1), color()}}};
    }
    std::vector<Key> keys(ValueKind kind) {
        std::vector<Key> keys;
        double time = number(-5, 5);
        // Makes 2 to 5 keys. Steps of at least 0.05 seconds keep the times ascending and far apart
        // compared with the time tolerance.
        for (int i = 0, count = 2 + choice(4); i < count; ++i, time += number(0.05, 3)) {
            bool holds = kind == ValueKind::Bool || kind == ValueKind::Text;
            // The tangent mode is drawn without regard to the handles, so channels also arrive
            // with modes that their handles don't fulfil.
            keys.push_back({time, value(kind), holds ? interp::Hold{} : interp(kind), Tangent(choice(3))});
        }
        return keys;
    }

  private:
    // The fixed seed repeats the same channels on each run with the same standard library, so a
    // failing round can be reproduced.
    std::mt19937 random_{20240607};
};

// The largest distance, measured at moments that the edit itself doesn't sample.
double independent_deviation(const std::vector<Key>& a, const std::vector<Key>& b) {
    double first = a.front().time, length = a.back().time - first, largest = 0;
    for (int i = 0; i <= 997; ++i) {
        // 997 is prime and shares no factor with the 64 steps per segment that curve_deviation
        // uses.
        double time = first + length * i / 997;
        if (find_key_at_time(a, time) || find_key_at_time(b, time))
            continue;  // close to a key, its own value applies
        largest = std::max(largest, prop_value_distance(*sample_keys(a, time), *sample_keys(b, time)));
    }
    return largest;
}

TEST(KeyEdit, KeepsTheCurveOfRandomChannels) {
    RandomChannels random;
    int kept = 0, changed = 0;
    for (int round = 0; round < 4000; ++round) {
        // Odd rounds use numbers, and even rounds go through all six kinds. Round 8 gives 8 / 2 %
        // 6 = 4, a path. Numbers thus get 2334 of the 4000 rounds.
        ValueKind kind = round % 2 ? ValueKind::Number : ValueKind(round / 2 % 6);
        std::vector<Key> keys = random.keys(kind);
        size_t segment = random.choice(int(keys.size()) - 1);
        const Key &from = keys[segment], &to = keys[segment + 1];
        // Staying 1% away from both keys leaves at least 0.0005 seconds, so the insertion can't
        // fail with KeyExists.
        double time = from.time + (to.time - from.time) * random.number(0.01, 0.99);
        auto trace = [&] {
            return testing::Message()
                   << "round " << round << " kind " << int(kind) << " interp " << from.interp.index();
        };

        auto inserted = insert_key_on_curve(keys, def_of(kind), time);
        ASSERT_TRUE(inserted) << trace() << error_of(inserted);
        ASSERT_EQ(inserted->keys.size(), keys.size() + 1);
        EXPECT_EQ(inserted->keys[segment + 1].time, time);
        double apart = independent_deviation(keys, inserted->keys);
        size_t interp = from.interp.index();  // for numbers, all types up to value_curve can be cut
        // A held segment can be cut for every kind, as its value is the same on both sides of the
        // new key.
        if (interp == 0 || (kind == ValueKind::Number && interp <= 4)) {
            EXPECT_EQ(inserted->outcome, CurveOutcome::Kept) << trace();
        }
        if (inserted->outcome == CurveOutcome::Changed) {
            ++changed;
            // The true peak can lie between the moments that the edit sampled, so its reported
            // error gets 20% of slack.
            EXPECT_LE(apart, inserted->max_error * 1.2 + 1e-6) << trace();
            continue;
        }
        ++kept;
        EXPECT_LE(apart, kind == ValueKind::Number ? 1e-6 : 2e-6) << trace();

        // Removing the inserted key must undo the insertion. Changed curves never get here, since
        // the old shape is already lost.
        auto removed = remove_key_on_curve(inserted->keys, kind, segment + 1);
        ASSERT_TRUE(removed) << trace() << error_of(removed);
        EXPECT_EQ(removed->keys.size(), keys.size());
        EXPECT_EQ(removed->outcome, CurveOutcome::Kept) << trace();
        EXPECT_LE(independent_deviation(keys, removed->keys), 2e-6) << trace();
    }
    // These floors make sure that both branches were really exercised.
    EXPECT_GT(kept, 1000);
    EXPECT_GT(changed, 500);
}

TEST(KeyEdit, InsertionSplitsASegment) {
    PropDef def = def_of(ValueKind::Number);
    std::vector<Key> keys{{0, 0.0, interp::Linear{}}, {1, 10.0, interp::Linear{}}};
    auto middle = insert_key_on_curve(keys, def, 0.5);
    ASSERT_TRUE(middle);
    EXPECT_EQ(middle->keys[1], (Key{0.5, 5.0, interp::Linear{}, Tangent::Aligned}));
    EXPECT_EQ(middle->outcome, CurveOutcome::Kept);

    keys[0].interp = interp::Smooth{};
    auto quarter = insert_key_on_curve(keys, def, 0.25);
    ASSERT_TRUE(quarter);
    expect_near(quarter->keys[0].interp, {0.3781, 0, 0.7035, 0.3922}, 1e-4);
    expect_near(quarter->keys[1].interp, {0.3403, 0.3104, 0.5660, 1}, 1e-4);
    // The merged curve comes back as a Bezier with Smooth's handles, not as Smooth itself.
    auto back = remove_key_on_curve(quarter->keys, ValueKind::Number, 1);
    ASSERT_TRUE(back);
    expect_near(back->keys[0].interp, {0.42, 0, 0.58, 1});
    EXPECT_EQ(back->outcome, CurveOutcome::Kept);
    auto half = insert_key_on_curve(keys, def, 0.5);
    // Halving the points (0, 0), (0.42, 0), (0.58, 1), (1, 1) gives the left handles (0.21, 0) and
    // (0.355, 0.25). Divided by the middle point (0.5, 0.5), they become (0.42, 0) and (0.71,
    // 0.5).
    expect_near(half->keys[0].interp, {0.42, 0, 0.71, 0.5});
    expect_near(half->keys[1].interp, {0.29, 0.5, 0.58, 1});

    // A value that its property doesn't allow is clamped, so the curve no longer counts as kept.
    def.range = PropRange{0, 10};
    keys[0].interp = interp::Bezier{0.3, 0, 0.5, 2};
    // The curve overshoots to about 12.6 here, which the range cuts to 10.
    auto clamped = insert_key_on_curve(keys, def, 0.8);
    ASSERT_TRUE(clamped);
    EXPECT_EQ(clamped->keys[1].value, PropValue(10.0));
    EXPECT_EQ(clamped->outcome, CurveOutcome::Changed);

    // The same goes for a colour that 8 bits can't show.
    std::vector<Key> colors{{0, Rgba{0, 0, 0, 1}, interp::Linear{}}, {1, Rgba{1, 1, 1, 1}, {}}};
    auto grey = insert_key_on_curve(colors, def_of(ValueKind::Color), 0.5);
    ASSERT_TRUE(grey);
    EXPECT_EQ(grey->outcome, CurveOutcome::Changed);
    // Half of 255 is 127.5, so the nearest 8-bit grey is off by 0.5 / 255 = 1 / 510.
    EXPECT_NEAR(grey->max_error, 1.0 / 510, 1e-6);
}

TEST(KeyEdit, InsertionErrors) {
    std::vector<Key> keys{{0, 0.0, interp::Linear{}}, {1, 10.0, interp::Linear{}}};
    auto text = [&](double time) {
        return error_of(insert_key_on_curve(keys, def_of(ValueKind::Number), time));
    };
    EXPECT_EQ(text(1e-6), "0.000001초에 이미 키 0이(가) 있다");
    EXPECT_EQ(text(0), "0초에 이미 키 0이(가) 있다");
    // Just beyond the tolerance, a separate key is allowed.
    EXPECT_EQ(text(1.5e-6), "");
    EXPECT_EQ(text(-1), "-1초는 첫 키(0초)와 마지막 키(1초) 사이가 아니다");
    EXPECT_EQ(text(1.1), "1.1초는 첫 키(0초)와 마지막 키(1초) 사이가 아니다");
    EXPECT_EQ(text(INFINITY), "시각이 유한한 수가 아니다: inf");
    EXPECT_EQ(text(2e7), "시각 20000000이(가) 한도 ±10000000를 넘는다");
    keys.clear();
    // The time is checked before the keys, so an empty channel still reports the limit first. Only
    // a valid time reaches the message about missing keys.
    EXPECT_EQ(text(2e7), "시각 20000000이(가) 한도 ±10000000를 넘는다");
    EXPECT_EQ(text(1), "키가 없는 채널이다");
}

TEST(KeyEdit, RemovalMergesTwoSegments) {
    struct Case {
        std::string_view what;
        std::vector<Key> keys;
        Interp merged;
        CurveOutcome outcome;
        // A negative value means that the error isn't compared. Otherwise it must match exactly.
        double max_error = 0;
    };
    const interp::Linear linear;
    const interp::Hold hold;
    const interp::Spring spring{1, 100, 10, 0};
    const Rgba black{0, 0, 0, 1}, white{1, 1, 1, 1};
    const PathValue dot{true, {{}}}, line{true, {{}, {}}};
    using enum CurveOutcome;
    // Each error is the gap at the removed key. The bend had 7 where the new line passes 5, hence
    // 2, and a line from black to black misses white by 1. The two different paths show that a
    // merge can count as Changed with a measured error of 0.
    const Case cases[] = {
        {"a line", {{0, 0.0, linear}, {1, 5.0, linear}, {2, 10.0}}, linear, Kept},
        {"a bend", {{0, 0.0, linear}, {1, 7.0, linear}, {2, 10.0}}, linear, Changed, 2},
        {"rest", {{0, 5.0, hold}, {1, 5.0, hold}, {2, 8.0}}, hold, Kept},
        {"a step", {{0, 5.0, hold}, {1, 6.0, hold}, {2, 8.0}}, hold, Changed, 1},
        {"a spring stays", {{0, 0.0, spring}, {1, 5.0, linear}, {2, 10.0}}, spring, Changed, -1},
        {"colours that return",
         {{0, black, interp::Smooth{}}, {1, white, linear}, {2, black}},
         linear,
         Changed,
         1},
        {"other paths", {{0, dot, linear}, {1, dot, hold}, {2, line}}, hold, Changed, 0},
        {"texts", {{0, "a", hold}, {1, "b", hold}, {2, "b"}}, hold, Changed, INFINITY},
    };
    for (const Case& c : cases) {
        auto result = remove_key_on_curve(c.keys, value_kind(c.keys[0].value), 1);
        ASSERT_TRUE(result) << c.what << error_of(result);
        EXPECT_EQ(result->keys.size(), 2u);
        EXPECT_EQ(result->keys[0].interp, c.merged) << c.what;
        EXPECT_EQ(result->outcome, c.outcome) << c.what;
        EXPECT_TRUE(c.max_error < 0 || result->max_error == c.max_error) << c.what << result->max_error;
    }
    // Nothing else fits, so the outer handles stay.
    std::vector<Key> mixed{{0, 0.0, interp::Bezier{0.5, 1, 0.5, 1}}, {1, 4.0, interp::Hold{}}, {2, 8.0, {}}};
    auto result = remove_key_on_curve(mixed, ValueKind::Number, 1);
    ASSERT_TRUE(result);
    // The first handle lasts 0.5 of now 2 seconds, so x1 is 0.25, and it still rises by 4. The
    // hold stays at 4 until the last key jumps to 8, so the other handle sits at that key's time,
    // 4 below it.
    EXPECT_EQ(result->keys[0].interp, Interp(interp::ValueCurve{0.25, 4, 1, -4}));
}

TEST(KeyEdit, RemovalAtTheEndsOnlyRemoves) {
    std::vector<Key> keys{{0, 0.0, interp::Smooth{}, Tangent::Mirrored},
                          {1, 5.0, interp::Smooth{}, Tangent::Mirrored},
                          {2, 1.0, interp::Smooth{}, Tangent::Mirrored}};
    auto first = remove_key_on_curve(keys, ValueKind::Number, 0);
    auto last = remove_key_on_curve(keys, ValueKind::Number, 2);
    ASSERT_TRUE(first && last);
    // The remaining keys must be untouched, including their Mirrored tangents, since no demotion
    // happens at the ends.
    EXPECT_EQ(first->keys, std::vector(keys.begin() + 1, keys.end()));
    EXPECT_EQ(last->keys, std::vector(keys.begin(), keys.end() - 1));
    EXPECT_EQ(first->outcome, CurveOutcome::Unmeasured);
    EXPECT_EQ(error_of(remove_key_on_curve(keys, ValueKind::Number, 3)),
              "키 3이(가) 없다. 이 채널의 키는 3개다");
}

TEST(KeyEdit, TangentsFallToWhatTheirHandlesKeep) {
    // The handles of a value curve one second long: (x1, dv1) leaves the first key, (x2 - 1, dv2) arrives at
    // the second.
    auto tangent = [](double out_time, double out_value, Tangent had = Tangent::Mirrored) {
        std::vector<Key> keys{{0, 0.0, interp::ValueCurve{0.5, 0, 0.5, -2}},
                              {1, 0.0, interp::ValueCurve{out_time, out_value, 0.5, 0}, had},
                              {2, 0.0, {}}};
        demote_key_tangent(keys, 1);
        return keys[1].tangent;
    };
    // The arriving handle is (-0.5, -2) throughout. (0.5, 2) is its exact opposite, and (1, 4) is
    // twice as long on the same line. (1, 3) leaves that line, and so does (0.5, -2). A handle of
    // (0, 0) has no direction to disagree with.
    EXPECT_EQ(tangent(0.5, 2), Tangent::Mirrored);
    EXPECT_EQ(tangent(1, 4), Tangent::Aligned);
    EXPECT_EQ(tangent(1, 3), Tangent::Broken);
    EXPECT_EQ(tangent(0.5, -2), Tangent::Broken);
    EXPECT_EQ(tangent(0, 0), Tangent::Aligned);
    // The handles mirror each other, but the key was Broken before and isn't raised.
    EXPECT_EQ(tangent(0.5, 2, Tangent::Broken), Tangent::Broken);
}

}  // namespace
}  // namespace stage
