/*
 * Checks text animation in layers: selectors turned into weights, weights combined and applied to
 * short texts, then colour changes and the count of shaped texts. The selector tests partly run on
 * units made by hand, while several animator tests go through `animate`, which builds a context,
 * composes a frame and applies the animators to it. `source_of` gives such texts one blank
 * animator for a test to fill in before running. Tests with a table start each row from fresh
 * values, so one row cannot affect the next.
 */
#include <gmock/gmock.h>

#include <functional>

#include "stage-text/anim/animate.h"
#include "stage-text/layout/shape.h"
#include "stage-text/testing.h"

namespace stage {
namespace {

using ::testing::DoubleNear;
using ::testing::ElementsAre;
using ::testing::Pointwise;

// Gives each of `count` characters a unit of its own, so entry i of the result is the weight of
// unit i. Keeps the first of the weight's components and drops the others.
std::vector<double> weights(const RangeSelector& selector, uint32_t count) {
    SelectorUnits units{{}, count};
    for (uint32_t i = 0; i < count; ++i) units.units.push_back(i);
    std::vector<double> out;
    for (const Weight& weight : eval_range_selector(selector, units)) out.push_back(weight[0]);
    return out;
}

TEST(Selectors, ShapeTheirWindow) {
    using enum SelectorShape;
    // Four units share the window, and a shape is read at a unit's middle: ramping up, unit 0 gets
    // 0.5 / 4 = 0.125 and unit 3 gets 3.5 / 4 = 0.875. With the default shape, the weight is the
    // part of the unit inside the window, so 2.2 to 2.5 gives unit 2 a weight of 0.3. A start
    // after the end acts as if the two were swapped.
    const struct {
        const char* what;
        std::function<void(RangeSelector&)> set;
        std::vector<double> weights;
    } cases[] = {
        {"whole", [](auto&) {}, {1, 1, 1, 1}},
        {"part of a unit", [](auto& s) { s.in_units = true, s.start = 2.2, s.end = 2.5; }, {0, 0, 0.3, 0}},
        {"turned around", [](auto& s) { s.start = 1, s.end = 0.5; }, {0, 0, 1, 1}},
        {"offset", [](auto& s) { s.offset = 0.25, s.amount = -0.5; }, {0, -0.5, -0.5, -0.5}},
        {"ramp up", [](auto& s) { s.shape = RampUp; }, {0.125, 0.375, 0.625, 0.875}},
        {"step", [](auto& s) { s.shape = RampUp, s.in_units = true, s.start = 2, s.end = 2; }, {0, 0, 1, 1}},
        {"ramp down", [](auto& s) { s.shape = RampDown; }, {0.875, 0.625, 0.375, 0.125}},
        {"triangle", [](auto& s) { s.shape = Triangle; }, {0.25, 0.75, 0.75, 0.25}},
        {"round", [](auto& s) { s.shape = Round; }, {0.661438, 0.968246, 0.968246, 0.661438}},
        {"smooth", [](auto& s) { s.shape = Smooth; }, {0.146447, 0.853553, 0.853553, 0.146447}},
        {"falloff",
         [](auto& s) {
             // The rise takes the first half of the window: the middle of unit 0 gives 0.125 / 0.5
             // = 0.25, that of unit 1 gives 0.375 / 0.5 = 0.75, and later units stay at 1.
             s.shape = Custom, s.falloff_start = 0.5, s.falloff = {0, 0, 1, 1};
         },
         {0.25, 0.75, 1, 1}},
        {"sharp", [](auto& s) { s.shape = RampUp, s.smoothness = 0; }, {0, 0, 1, 1}},
        {"eased",
         [](auto& s) { s.shape = RampUp, s.ease_low = 1, s.ease_high = 1; },
         {0.0061, 0.0900, 0.9100, 0.9939}},
    };
    for (const auto& c : cases) {
        // A new selector for each row, so settings that a row leaves out keep their defaults.
        RangeSelector selector;
        c.set(selector);
        // The tolerance leaves room for expected values that are written with few decimals, as in
        // the eased row.
        EXPECT_THAT(weights(selector, 4), Pointwise(DoubleNear(2e-3), c.weights)) << c.what;
    }
}

// A ramp gives the 64 units different weights, so a change of order shows in the result. The order
// must repeat for the same seed and change with another.
TEST(Selectors, ShuffleUnits) {
    RangeSelector selector;
    selector.shape = SelectorShape::RampUp;
    selector.random_order = true;
    std::vector<double> shuffled = weights(selector, 64);
    EXPECT_EQ(shuffled, weights(selector, 64));
    selector.seed = 1;
    EXPECT_NE(shuffled, weights(selector, 64));
    selector.random_order = false;
    // The unshuffled ramp rises from unit to unit, so sorting must give exactly that ramp. This
    // shows that shuffling neither loses nor repeats a unit.
    std::ranges::sort(shuffled);
    EXPECT_EQ(shuffled, weights(selector, 64));
}

TEST(Selectors, Wiggle) {
    WiggleSelector selector;
    selector.min_amount = 0.25;
    // Full correlation makes different units wiggle together, and locked dimensions make the
    // components of one weight equal. The comparisons below check the two separately, between
    // units 0 and 2 and between components 0 and 2.
    selector.correlation = 1;
    selector.lock_dimensions = true;
    const SelectorUnits units{{0, 1, 2}, 3};
    const auto all = eval_wiggle_selector(selector, units, 0.3);
    EXPECT_EQ(all[0], all[2]);
    EXPECT_EQ(all[0][0], all[0][2]);
    EXPECT_GE(all[0][0], 0.25);
    selector.correlation = 0;
    EXPECT_NE(eval_wiggle_selector(selector, units, 0.3)[0], eval_wiggle_selector(selector, units, 0.3)[1]);
    // The smallest and largest amounts are now both 0.25, which leaves one possible value even
    // without correlation and with another last argument.
    selector.max_amount = 0.25;
    EXPECT_EQ(eval_wiggle_selector(selector, units, 7)[1], (Weight{0.25, 0.25, 0.25}));
}

// Adds one default animator to the shared helper's source, so tests can write to `animators[0]`.
// The call must stay qualified, or it would find this function again.
TextSource source_of(std::string text) {
    TextSource source = testing::source_of(std::move(text));
    source.animators.resize(1);
    return source;
}

Result<AnimatedText, TextError> animate(const TextSource& source,
                                        const FontRegistry& fonts = testing::test_fonts()) {
    // One context serves both composing and animating, so both number the characters alike.
    const auto context = build_compose_context(fonts, source);
    auto frame = compose_text_frame(fonts, source, *context, true);
    EXPECT_TRUE(frame);
    return apply_text_animators(fonts, source, *context, std::move(*frame));
}

TEST(Selectors, CountUnits) {
    // Eight characters: space, a, b, space, c, space, line break, d. The expected lists below have
    // one entry for each, in this order.
    const TextSource source = source_of(" ab c \nd");
    const FontRegistry fonts = testing::test_fonts();
    const auto context = build_compose_context(fonts, source);
    const auto block = layout_paragraph_blocks(fonts, source, *context, true, 1);
    const std::vector<uint32_t> all = {0, 1, 2, 3, 4, 5, 6, 7};
    const auto count = [&](SelectorUnit unit) { return count_selector_units(*context, *block, all, unit); };
    EXPECT_THAT(count(SelectorUnit::Characters).units, ElementsAre(0, 1, 2, 3, 4, 5, 6, 7));
    // A space shares the number of the next visible character: the first one gets 0 like `a`, and
    // the one after `b` gets 2 like `c`.
    EXPECT_THAT(count(SelectorUnit::CharactersWithoutSpaces).units, ElementsAre(0, 0, 1, 2, 2, 3, 3, 3));
    // Space after a word belongs to that word, and space at the start belongs to the first word.
    // The line break at index 6 therefore still counts as part of `c`.
    EXPECT_THAT(count(SelectorUnit::Words).units, ElementsAre(0, 0, 0, 0, 1, 1, 1, 2));
    EXPECT_EQ(count(SelectorUnit::Words).count, 3);
    EXPECT_THAT(count(SelectorUnit::Lines).units, ElementsAre(0, 0, 0, 0, 0, 0, 0, 1));
    // A selection of nothing but space holds no word, so the count is 0 and code that divides by
    // it must expect that.
    const std::vector<uint32_t> space = {0};
    EXPECT_EQ(count_selector_units(*context, *block, space, SelectorUnit::Words).count, 0);
}

// With a window over some characters, the others are skipped before any are weighted. Adding a second
// selector that selects nothing makes it weight them all: both must give the same result.
TEST(Selectors, WeighOnlyWhatTheyReach) {
    // The rows cover windows that end inside a unit, run past the ten characters, are empty or are
    // turned around, as well as orders, shapes, units and modes that affect which characters are
    // reached. In the last row, Multiply turns a weight of 0 into an opacity of 0, so characters
    // outside the window change too.
    const std::function<void(TextAnimator&, RangeSelector&)> cases[] = {
        [](auto&, auto& s) { s.in_units = true, s.start = 3, s.end = 4; },
        [](auto&, auto& s) { s.in_units = true, s.start = 2.2, s.end = 4.5, s.offset = -1; },
        [](auto&, auto& s) { s.in_units = true, s.start = 7, s.end = 90; },
        [](auto&, auto& s) { s.in_units = true, s.start = 4, s.end = 4; },
        [](auto&, auto& s) { s.start = 0.9, s.end = 0.4; },
        [](auto&, auto& s) { s.end = 0.5, s.random_order = true; },
        [](auto&, auto& s) { s.end = 0.5, s.shape = SelectorShape::Triangle; },
        [](auto&, auto& s) { s.end = 0.5, s.ease_low = 1; },
        [](auto&, auto& s) { s.end = 0.5, s.unit = SelectorUnit::Words; },
        [](auto&, auto& s) { s.end = 0.5, s.mode = SelectorMode::Subtract; },
        [](auto&, auto& s) { s.end = 0.5, s.mode = SelectorMode::Intersect; },
        [](auto& a, auto& s) { s.end = 0.5, a.opacity = 0.5, a.opacity_mode = OpacityMode::Multiply; },
    };
    TextSource source = source_of("ab cd efgh");
    const FontRegistry fonts = testing::test_fonts();
    const auto context = build_compose_context(fonts, source);
    const auto block = layout_paragraph_blocks(fonts, source, *context, true, 1);
    RangeSelector nothing;
    nothing.amount = 0;
    for (const auto& set : cases) {
        RangeSelector selector;
        // Clears what the previous row set, including the second selector added below.
        TextAnimator& animator = source.animators[0] = {};
        set(animator, selector);
        animator.selectors = {selector};
        const auto alone = weigh_animators(source, *context, *block);
        animator.selectors.push_back(nothing);
        const auto both = weigh_animators(source, *context, *block);
        // The distance from the start of the array is the row's index, which names the failing
        // row.
        EXPECT_EQ(alone[0].characters, both[0].characters) << &set - cases;
        EXPECT_EQ(alone[0].weights, both[0].weights) << &set - cases;
    }
}

TEST(Animators, CombineSelectors) {
    using enum SelectorMode;
    // Fading to 0 gives an opacity of 1 - weight, so the result shows the combined weight. Add
    // then Subtract gives 1 - 0.5 = 0.5 and so an opacity of 0.5; Max keeps 1 and hides the
    // letter; Add twice goes past 1 and still ends at 0.
    const struct {
        SelectorMode first, second;
        double opacity;  // for an animator that hides its whole selection, while the second hides half
    } cases[] = {{Add, Subtract, 0.5}, {Subtract, Add, 0.5}, {Add, Intersect, 0.5}, {Add, Min, 0.5},
                 {Add, Max, 0},        {Add, Add, 0},        {Add, Difference, 0.5}};
    for (const auto& [first, second, opacity] : cases) {
        TextSource source = source_of("a");
        source.animators[0].opacity = 0;
        source.animators[0].opacity_mode = OpacityMode::Fade;
        RangeSelector whole, half;
        whole.mode = first;
        half.mode = second;
        half.amount = 0.5;
        source.animators[0].selectors = {whole, half};
        EXPECT_EQ(animate(source)->states[0].opacity, opacity) << int(first) << int(second);
    }
}

TEST(Animators, MoveCharactersAroundTheirMiddle) {
    const Point middle{5, 16};  // of the first letter, on the baseline
    // Points are offsets from the pivot with y pointing down, so a turn by 90 degrees takes (1, 0)
    // to (0, 1).
    const struct {
        const char* what;
        std::function<void(TextAnimator&)> set;
        Point from, to;  // relative to `middle`
    } cases[] = {
        {"position",
         [](auto& a) {
             a.position = TextVector{3, 4, {}};
         },
         {0, 0},
         {3, 4}},
        {"scale",
         [](auto& a) {
             a.scale = TextVector{2, 3, {}};
         },
         {1, 1},
         {2, 3}},
        {"rotation", [](auto& a) { a.rotation = 90; }, {1, 0}, {0, 1}},
        {"anchor first",
         [](auto& a) {
             // The anchor moves (1, 0) onto the pivot, where the turn leaves it. Turning first
             // would end at (-1, 1) instead.
             a.anchor = TextVector{1, 0, {}}, a.rotation = 90;
         },
         {1, 0},
         {0, 0}},
        {"skew", [](auto& a) { a.skew = 45; }, {0, -1}, {1, -1}},
        {"skew along y", [](auto& a) { a.skew = 45, a.skew_axis = 90; }, {1, 0}, {1, 1}},
        {"half",
         [](auto& a) {
             // Half a weight goes half of the way from a scale of 1: x gets 1 + 0.5 * (2 - 1) =
             // 1.5 and y gets 1 + 0.5 * (3 - 1) = 2.
             RangeSelector half;
             half.amount = 0.5;
             a.selectors = {half};
             a.scale = TextVector{2, 3, {}};
         },
         {1, 1},
         {1.5, 2}},
    };
    for (const auto& c : cases) {
        TextSource source = source_of("ab");
        c.set(source.animators[0]);
        const auto text = animate(source);
        ASSERT_TRUE(text);
        // Adds the pivot before the transform and takes it away after, since the transform works
        // in the coordinates of the block.
        const Point to = text->states[0].transform * (middle + c.from) - middle;
        EXPECT_NEAR(to.x, c.to.x, 1e-9) << c.what;
        EXPECT_NEAR(to.y, c.to.y, 1e-9) << c.what;
    }
}

TEST(Animators, ReplaceCharacters) {
    // One registered font and a fixed family keep the glyph numbers comparable, as the same number
    // can mean another glyph in another font.
    const FontRegistry fonts = [] {
        FontRegistry fonts;
        EXPECT_TRUE(register_font_data(fonts, testing::noto(testing::latin_font)));
        return fonts;
    }();
    // Returns the number of the first glyph of the first character. A replaced character is right
    // if it has the same glyph as the wanted character typed directly.
    const auto glyph = [&](std::string text, std::function<void(TextAnimator&)> set) {
        TextSource source = source_of(std::move(text));
        source.spans[0].families = {"Noto Sans"};
        set(source.animators[0]);
        const auto animated = animate(source, fonts);
        const GlyphRange& range = animated->frame.block.placements[0].glyphs;
        return animated->frame.block.runs[range.run].run.glyphs[range.first].id;
    };
    const auto same = [](TextAnimator&) {};
    const auto next = [](TextAnimator& a) { a.char_offset = 1; };
    // Offsets wrap within digits or within letters of one case: z goes on to a, 9 to 0, and A goes
    // back to Z.
    EXPECT_EQ(glyph("z", next), glyph("a", same));
    EXPECT_EQ(glyph("9", next), glyph("0", same));
    EXPECT_EQ(glyph("A", [](TextAnimator& a) { a.char_offset = -1; }), glyph("Z", same));
    EXPECT_EQ(glyph("é", next), glyph("é", same));
    // Outside those groups a character moves only when `offset_all_chars` is set, and then by code
    // point: é is U+00E9 and ê is U+00EA.
    EXPECT_EQ(glyph("é", [](TextAnimator& a) { a.char_offset = 1, a.offset_all_chars = true; }),
              glyph("ê", same));
    const auto value = [](double weight) {
        return [=](TextAnimator& a) {
            RangeSelector part;
            part.amount = weight;
            a.selectors = {part};
            a.char_value = 'x';
        };
    };
    // A replacement cannot be partial, so it switches at a weight of 0.5.
    EXPECT_EQ(glyph("a", value(0.49)), glyph("a", same));
    EXPECT_EQ(glyph("a", value(0.5)), glyph("x", same));

    TextSource source = source_of("a");
    // An axis that the font lacks makes the whole call fail, with an error that names the
    // character's index and the axis.
    source.animators[0].axes = {{font_tag("wdth"), 80}};
    const auto refused = animate(source);
    ASSERT_FALSE(refused);
    EXPECT_EQ(refused.error().text, "0번 글자의 글꼴에 가변 축 'wdth'가 없다");
}

TEST(Animators, SpreadLines) {
    const auto lefts = [](std::string text, TextAlign align) {
        TextSource source = source_of(std::move(text));
        source.box = TextBox::AutoHeight;
        source.width = 100;
        source.paragraphs = {{.align = align}};
        source.animators[0].letter_spacing = 4;
        return testing::lefts(animate(source)->frame);
    };
    // Letters are 10 wide here, so with 4 between them they start 14 apart.
    EXPECT_THAT(lefts("abc", TextAlign::Start), ElementsAre(0, 14, 28));
    // No spacing follows the last letter: the line is 3 * 10 + 2 * 4 = 38 wide and starts at 100 -
    // 38 = 62.
    EXPECT_THAT(lefts("abc", TextAlign::End), ElementsAre(62, 76, 90));
    // Hebrew runs from the right edge: the first letter, 20 wide, starts at 100 - 20 = 80, and the
    // next at 80 - 4 - 20 = 56.
    EXPECT_THAT(lefts("\u05D0\u05D1", TextAlign::Start), ElementsAre(80, 56));
}

TEST(Animators, ChangeColours) {
    // Each row changes opaque red. The first mixes half of the way to blue and keeps its alpha of
    // 1, although the target's alpha is 0; the last gives an alpha of 1 + 0.25 * (0 - 1) = 0.75.
    const struct {
        ColorAdjust adjust;
        double weight;
        Rgba color;
    } cases[] = {
        {{Rgba{0, 0, 1, 0}, {}, {}, {}, {}}, 0.5, {0.5, 0, 0.5, 1}},
        {{{}, 120, {}, {}, {}}, 1, {0, 1, 0, 1}},
        {{{}, -120, {}, {}, {}}, 1, {0, 0, 1, 1}},
        {{{}, {}, -1, {}, {}}, 0.5, {1, 0.5, 0.5, 1}},
        {{{}, {}, {}, -0.5, {}}, 1, {0.5, 0, 0, 1}},
        {{{}, {}, {}, {}, 0}, 0.25, {1, 0, 0, 0.75}},
    };
    for (const auto& c : cases) {
        Rgba color{1, 0, 0, 1};
        adjust_colour(color, c.adjust, c.weight);
        EXPECT_EQ(color, c.color);
    }
}

TEST(Animators, ShapeNothingAgain) {
    const FontRegistry fonts = testing::test_fonts();
    TextSource source = source_of("some words");
    source.animators[0].position = TextVector{5, 5, {}};
    source.animators[0].selectors = {RangeSelector{}};
    EXPECT_TRUE(compose_text(fonts, source));
    // Read after the first composition, which may have to shape the text. The changes below affect
    // where characters are drawn and not which glyphs they use, so the count must stay the same.
    const size_t before = shaped_text_count();
    std::get<RangeSelector>(source.animators[0].selectors[0]).offset = 0.5;
    source.animators[0].position->x = 7;
    EXPECT_TRUE(compose_text(fonts, source));
    EXPECT_EQ(shaped_text_count(), before);
}

}  // namespace
}  // namespace stage
