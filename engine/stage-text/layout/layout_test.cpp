/*
 * Tests layout from the style checks to the placed glyphs, through the public functions. Most
 * cases use small synthetic fonts with round widths, so that positions can be worked out by hand;
 * those about ligatures, fallback fonts and emoji load real Noto fonts. Failures are compared by
 * their full message, with an empty string standing for success.
 */
#include "stage-text/layout/layout.h"

#include <gmock/gmock.h>

#include <functional>
#include <limits>

#include "stage-text/layout/shape.h"
#include "stage-text/layout/style.h"
#include "stage-text/testing.h"

namespace stage {
namespace {

using ::testing::ElementsAre;

// Lets a test compare success and failure in the same way: "" means that the layout worked.
std::string error_of(const Result<TextLayout, TextError>& layout) {
    return layout ? "" : fmt_text_error(layout.error());
}

std::vector<std::string> lines_of(std::string_view text, const TextLayout& layout) {
    std::vector<std::string> lines;
    for (const TextLine& line : layout.lines)
        lines.emplace_back(text.substr(line.start, line.end - line.start));
    return lines;
}

// Without a width the text isn't wrapped, and lines end only at forced breaks.
TextLayoutRequest request_of(float size, std::optional<float> width = {}) {
    TextLayoutRequest request;
    request.families = {"Test"};
    request.size = size;
    request.wrap_width = width;
    return request;
}

// A file that can't be registered fails the test here but doesn't stop it, so later failures may
// only be a consequence.
FontRegistry real_fonts() {
    FontRegistry fonts;
    for (const char* file : {testing::latin_font, testing::arabic_font, testing::korean_font})
        EXPECT_TRUE(register_font_data(fonts, testing::noto(file))) << file;
    return fonts;
}

// Each case spoils a valid style and expects the bare message, without the prefix that
// fmt_text_error adds elsewhere. The case without families also has a size of 0, which shows that
// families are checked before the size. The first case holds the largest size and weight, which
// are still allowed. The size 10000.001f is just above the limit because floats near 10000 are
// about 0.001 apart.
TEST(Layout, ChecksStylesInOrder) {
    constexpr float nan = std::numeric_limits<float>::quiet_NaN();
    using Change = std::function<void(LayoutStyleRun&)>;
    const struct {
        Change change;
        const char* message;
    } cases[] = {
        {[](auto& r) { r.size = 10000, r.weight = 1000; }, ""},
        {[](auto& r) { r.families.clear(), r.size = 0; }, "가족 이름이 하나도 없다"},
        {[](auto& r) { r.size = 10000.001f; }, "글꼴 크기는 0보다 크고 10000 이하여야 한다"},
        {[](auto& r) { r.size = nan; }, "글꼴 크기는 0보다 크고 10000 이하여야 한다"},
        {[](auto& r) { r.weight = 0.5f; }, "굵기는 1~1000이어야 한다"},
        {[](auto& r) {
             // Only the highest byte is a letter; the other three are zero and so not printable.
             r.variations = {{FontTag('w') << 24, 0}};
         },
         "가변 축 태그는 인쇄 가능한 ASCII 4글자여야 한다"},
        {[](auto& r) {
             r.variations = {{font_tag("wght"), 100001}};
         },
         "가변 축 값은 절댓값 100000 이하여야 한다"},
        {[](auto& r) {
             r.features = {{1, 1}};
         },
         "글꼴 기능 태그는 인쇄 가능한 ASCII 4글자여야 한다"},
        {[](auto& r) { r.line_height = nan; }, ""},
        {[](auto& r) { r.line_height_kind = LayoutStyleRun::LineHeight::Ratio, r.line_height = 100.5f; },
         "줄 높이 배수는 0보다 크고 100 이하여야 한다"},
        {[](auto& r) { r.line_height_kind = LayoutStyleRun::LineHeight::Pixels, r.line_height = 0; },
         "줄 높이는 0보다 크고 1000000 이하여야 한다"},
        {[](auto& r) { r.letter_spacing = -1000001; }, "자간은 절댓값 1000000 이하여야 한다"},
    };
    for (const auto& c : cases) {
        // A fresh run for each case, so that one change can't hide behind another.
        LayoutStyleRun run;
        run.families = {"Test"};
        c.change(run);
        const auto checked = check_layout_style(run);
        EXPECT_EQ(checked ? "" : checked.error().text, c.message);
    }
    // The second list goes first, then what is left of the first one. B is in both and appears
    // once.
    EXPECT_THAT(chosen_families({"A", "B"}, {"B", "C"}), ElementsAre("B", "C", "A"));
}

TEST(Layout, RefusesRunsAndClustersThatDontFitTheText) {
    const FontRegistry fonts = testing::test_fonts();
    // The accent is a code point of its own, bytes 1 to 3, but belongs to the same character as
    // the e. Byte 1 is therefore a valid start in UTF-8 and yet no place for a boundary.
    const std::string text = "e\u0301한";  // bytes 0 to 3 and 3 to 6
    const auto lay_out = [&](std::vector<std::pair<size_t, size_t>> ranges, const char* family = "Test",
                             const std::vector<TextCluster>* clusters = nullptr) {
        std::vector<LayoutStyleRun> runs;
        for (const auto& [start, end] : ranges) {
            LayoutStyleRun& run = runs.emplace_back();
            run.families = {family};
            run.start = start;
            run.end = end;
        }
        return error_of(layout_text(fonts, text, runs, {}, clusters, false));
    };
    // Used for no runs, for text left over at the end, and for a boundary at byte 4, which is
    // inside the encoding of the Korean character.
    const std::string gaps = "배치 결과를 해석할 수 없다: 글자 모양 구간이 글을 빈틈없이 덮지 않는다";
    EXPECT_EQ(lay_out({{0, 3}, {3, 6}}), "");
    EXPECT_EQ(lay_out({}), gaps);
    EXPECT_EQ(lay_out({{0, 3}}), gaps);
    EXPECT_EQ(lay_out({{0, 4}, {4, 6}}), gaps);
    // Byte 1 starts a code point, so the check for gaps lets it pass; shaping refuses it because
    // the accent belongs to character 0.
    EXPECT_EQ(lay_out({{0, 1}, {1, 6}}), "글 모양이 잘못됐다: 1바이트의 구간 경계가 0번 글자 안에 있다");
    EXPECT_EQ(lay_out({{0, 6}}, "Inter"), "등록하지 않은 글꼴 가족이다: Inter");

    // Clusters may join whole characters, here all six bytes, but may not separate an accent from
    // its letter.
    const std::vector<TextCluster> joined = {{0, 6}}, split = {{0, 1}, {1, 6}};
    EXPECT_EQ(lay_out({{0, 6}}, "Test", &joined), "");
    EXPECT_EQ(lay_out({{0, 6}}, "Test", &split),
              "배치 결과를 해석할 수 없다: 배치 단위가 글자 경계와 맞지 않는다");
}

TEST(Layout, RefusesWidthsAndDirections) {
    const FontRegistry fonts = testing::test_fonts();
    const std::string wrap = "글 모양이 잘못됐다: 줄바꿈 폭은 0보다 크고 1000000 이하여야 한다";
    // All outside the range, with NaN as the value that no comparison accepts. The limit itself is
    // allowed, as the next check shows.
    for (float width : {0.f, -1.f, 1000000.5f, std::numeric_limits<float>::quiet_NaN()})
        EXPECT_EQ(error_of(layout_text_uniform(fonts, "a", request_of(10, width))), wrap);
    EXPECT_EQ(error_of(layout_text_uniform(fonts, "a", request_of(10, 1000000))), "");

    TextLayoutRequest hebrew = request_of(10);
    hebrew.allow_right_to_left = false;
    // The two Latin letters take a byte each, so the Hebrew letter is at byte 2.
    EXPECT_EQ(error_of(layout_text_uniform(fonts, "ab\u05D0", hebrew)),
              "지원하지 않는 글이다: 2바이트의 글자는 오른쪽에서 왼쪽으로 놓인다");

    LayoutStyleRun run;
    run.families = {"Test"};
    run.end = 1;
    LayoutOptions options;
    // No earlier check looks at the indent. It makes the layout's width infinite, which only the
    // check of the finished result notices.
    options.indent = std::numeric_limits<float>::infinity();
    EXPECT_EQ(error_of(layout_text(fonts, "a", {&run, 1}, options, nullptr, false)),
              "글 모양이 잘못됐다: 배치 결과의 좌표가 유한하지 않다(크기, 줄 높이, 자간이 너무 크다)");
}

// Traces two ways of breaking. "aa bb cc" at 45: the first two words take 10 + 10 + 5 + 10 + 10 =
// 45 and fit, the space after them doesn't count, and the next letter overflows, so the line ends
// before it. "aaaaaaa b" at 30 has no break inside the long word, so it is cut after every third
// letter, and the last a shares its line with the b: 10 + 5 + 10 = 25.
TEST(Layout, BreaksLines) {
    const FontRegistry fonts = testing::test_fonts();
    // At size 20, letters are 10 wide, spaces 5 and Korean characters 20.
    const struct {
        std::string text;
        float width;
        std::vector<std::string> lines;
    } cases[] = {
        {"", 50, {""}},
        {"aa bb cc", 45, {"aa bb ", "cc"}},
        {"aa bb   ", 45, {"aa bb   "}},  // white space at the end takes no room
        {"aaaaaaa b", 30, {"aaa", "aaa", "a b"}},
        {"a\nb\n", 50, {"a\n", "b\n", ""}},
        {"한국어 글자", 50, {"한국", "어 ", "글자"}},  // a word is only cut if it is too long for a line
        {"한국 글자", 70, {"한국 ", "글자"}},
        {"aa", 1, {"a", "a"}},
    };
    for (const auto& c : cases) {
        const auto layout = layout_text_uniform(fonts, c.text, request_of(20, c.width));
        ASSERT_TRUE(layout);
        EXPECT_EQ(lines_of(c.text, *layout), c.lines) << c.text;
        const auto unwrapped = layout_text_uniform(fonts, c.text, request_of(20));
        // Text must fit into the width that was measured for it, so wrapping at that width may not
        // add lines. Empty text measures 0, which isn't a valid wrap width, hence at least 1.
        const auto again =
            layout_text_uniform(fonts, c.text, request_of(20, std::max(unwrapped->width, 1.f)));
        EXPECT_EQ(again->lines.size(), unwrapped->lines.size()) << c.text;
    }
}

TEST(Layout, PutsHalfOfTheLineHeightsRoomAboveTheText) {
    const FontRegistry fonts = testing::test_fonts();
    TextLayoutRequest request = request_of(20);
    request.line_height_kind = LayoutStyleRun::LineHeight::Ratio;
    request.line_height = 1.5;
    const auto layout = layout_text_uniform(fonts, "a\nb", request);
    ASSERT_TRUE(layout);
    // The line is 1.5 * 20 = 30 high and the font fills 16 above and 4 below the baseline. The
    // remaining 10 are split into 5 above and 5 below, so the second line has its baseline 30
    // further down.
    EXPECT_FLOAT_EQ(layout->lines[0].baseline, 5 + 16);
    EXPECT_FLOAT_EQ(layout->lines[1].baseline, 30 + 5 + 16);
    EXPECT_FLOAT_EQ(layout->height, 60);
    // The font's own line height is used only if none is given.
    const auto plain =
        layout_text_uniform(testing::test_fonts({{.ascent = 1500, .descent = 700}}), "a", request_of(20));
    // (1500 + 700) / 1000 * 20 = 44.
    EXPECT_FLOAT_EQ(plain->height, 44);
}

TEST(Layout, PlacesClustersInReadingOrder) {
    const FontRegistry fonts = testing::test_fonts();
    // Gives the left edge of each cluster in the order of the text, not from left to right.
    const auto lefts = [&](std::string_view text, TextDirection direction) {
        TextLayoutRequest request = request_of(20, 100);
        request.direction = direction;
        const auto layout = layout_text_uniform(fonts, text, request);
        std::vector<double> x;
        for (const LayoutCluster& cluster : layout->clusters) x.push_back(cluster.box.min.x);
        return x;
    };
    // Hebrew letters are 20 wide here.
    EXPECT_THAT(lefts("a\u05D0\u05D1b", TextDirection::LeftToRight), ElementsAre(0, 30, 10, 50));
    // The two letters take 40 and end at the right edge, 100, the first one rightmost. The space
    // at the end is 5 wide and goes to the left of them, from 55 to 60, without moving the
    // letters.
    EXPECT_THAT(lefts("\u05D0\u05D1 ", TextDirection::Auto), ElementsAre(80, 60, 55));
    // The direction decides the side the line starts from, but Latin letters still run from left
    // to right: 20 wide, so from 80 to 100.
    EXPECT_THAT(lefts("ab", TextDirection::RightToLeft), ElementsAre(80, 90));
}

TEST(Layout, GivesEachCharacterGlyphsOfItsOwn) {
    const FontRegistry fonts = real_fonts();
    TextLayoutRequest request;
    request.families = {"Noto Sans", "Noto Sans Arabic"};
    const std::string text = "ffi \u0644\u0627";  // the last two always form a ligature
    const auto uniform = layout_text_uniform(fonts, text, request);
    const auto ranged = layout_text_ranged(fonts, text, request);
    ASSERT_TRUE(uniform && ranged);
    // Clusters 0 to 2 are the Latin letters, 3 is the space, 4 and 5 are the Arabic letters. In
    // the uniform layout, the second f and the last letter share the glyphs of what comes before
    // them.
    EXPECT_TRUE(uniform->clusters[1].continues);
    EXPECT_TRUE(uniform->clusters[5].continues);
    EXPECT_EQ(ranged->runs.size(), 6);
    for (uint32_t i = 0; i < 6; ++i) {
        EXPECT_FALSE(ranged->clusters[i].continues);
        // Runs are split in the order of the text, so cluster i owns run i even where the letters
        // go from right to left.
        EXPECT_EQ(ranged->clusters[i].glyphs.run, i);
    }

    // Joined letters keep their forms; alone, beh looks different.
    const std::string joined = "\u0628\u0628";
    const auto glyph = [&](std::string_view one) {
        return layout_text_ranged(fonts, one, request)->runs[0].run.glyphs[0].id;
    };
    EXPECT_NE(glyph(joined), glyph("\u0628"));
    // Glyphs are stored from left to right, so the first letter of right-to-left text is the last
    // glyph of its run.
    EXPECT_EQ(glyph(joined), layout_text_uniform(fonts, joined, request)->runs[0].run.glyphs.back().id);
}

TEST(Layout, FindsFontsForCharacters) {
    FontRegistry fonts = real_fonts();
    TextLayoutRequest request;
    request.families = {"Noto Sans"};
    const std::string text = "a가e\u0301각";
    const auto alone = layout_text_uniform(fonts, text, request);
    ASSERT_TRUE(alone);
    // The accented e counts as one character, so the Korean ones have the indexes 1 and 3.
    EXPECT_THAT(alone->missing, ElementsAre(1, 3));
    EXPECT_EQ(missing_characters(text, *alone), "가각");

    // The same text is laid out again with the same registry, so a result remembered from before
    // the change would fail here.
    ASSERT_TRUE(set_fallback_families(fonts, {"Noto Sans CJK KR"}));
    const auto helped = layout_text_uniform(fonts, text, request);
    EXPECT_TRUE(helped->missing.empty());
    // Latin and Korean characters alternate, and a run has only one font.
    EXPECT_EQ(helped->runs.size(), 4);
}

// A font that is bold whatever the style says gets bold letters from other fonts too.
TEST(Layout, FindsLettersOfTheSameWeight) {
    const auto weights = [](const char* latin, float weight) {
        FontRegistry fonts;
        for (const char* file : {latin, testing::korean_font, "opentype/noto/NotoSansCJK-Bold.ttc"})
            EXPECT_TRUE(register_font_data(fonts, testing::noto(file))) << file;
        EXPECT_TRUE(set_fallback_families(fonts, {"Noto Sans CJK KR"}));
        TextLayoutRequest request;
        request.families = {"Noto Sans"};
        request.weight = weight;
        std::vector<float> weights;
        const auto layout = layout_text_uniform(fonts, "a가", request);
        for (const auto& placed : layout->runs) {
            // A run only names its font, so the weight is looked up through the registry's face
            // with that font.
            const auto is_used = [&](const FontFaceInfo& face) { return face.font == placed.run.font; };
            weights.push_back(std::ranges::find_if(fonts.faces(), is_used)->shaping->min_weight);
        }
        return weights;
    };
    EXPECT_THAT(weights("truetype/noto/NotoSans-Bold.ttf", 400), ElementsAre(700, 700));
    EXPECT_THAT(weights(testing::latin_font, 400), ElementsAre(400, 400));
    // The Latin font has no bold face and stays at 400, while the Korean font has a real one to
    // choose.
    EXPECT_THAT(weights(testing::latin_font, 700), ElementsAre(400, 700));  // the first is emboldened
}

TEST(Layout, RefusesPlacesBeyondAFontsAxes) {
    testing::Tables tables = testing::font_tables();
    tables["fvar"].u32({0x10000}).u16({16, 2, 1, 20, 0, 8}).text("wght");
    tables["fvar"].u32({100 << 16, 400 << 16, 900 << 16}).u16({0, 256});
    // Its last entry maps the end of the axis, 1, to almost 2.
    tables["avar"].u32({0x10000}).u16({0, 1, 3, -0x4000, -0x4000, 0, 0, 0x4000, 0x7F00});
    FontRegistry fonts;
    ASSERT_TRUE(register_font_data(fonts, testing::font_bytes(tables)));
    TextLayoutRequest request = request_of(20);
    // The default weight, 400, is also the default of the axis. It stays at the middle of the
    // mapping and so in range.
    EXPECT_EQ(error_of(layout_text_uniform(fonts, "a", request)), "");
    // The end of the axis, where the last entry of the mapping applies and leaves the range.
    request.weight = 900;
    EXPECT_EQ(error_of(layout_text_uniform(fonts, "a", request)),
              "배치 결과를 해석할 수 없다: 'Test'의 가변 좌표가 축 수나 범위를 벗어났다");
}

TEST(Layout, ASpaceAfterEmojiIsAsWideAsOthers) {
    FontRegistry fonts = real_fonts();
    ASSERT_TRUE(register_font_data(fonts, testing::noto("truetype/noto/NotoColorEmoji.ttf")));
    TextLayoutRequest request = request_of(20);
    request.families = {"Noto Sans", "Noto Color Emoji"};
    const auto layout = layout_text_uniform(fonts, "a 😀 b", request);
    ASSERT_TRUE(layout) << error_of(layout);
    const auto width = [&](size_t cluster) { return layout->clusters[cluster].box.width(); };
    // Clusters 1 and 3 are the spaces before and after the emoji. Taking the second one from the
    // emoji font would give it another width.
    EXPECT_FLOAT_EQ(width(3), width(1));
    EXPECT_GT(width(2), 2 * width(1));
}

TEST(Layout, ShapesATextOnlyOnce) {
    const FontRegistry fonts = testing::test_fonts();
    TextLayoutRequest request = request_of(20);
    // Only differences are compared, since shaping done earlier counts too.
    const size_t before = shaped_text_count();
    // Size, wrap width and line height all change, but they are applied after shaping, so the
    // three layouts need it just once. The weight below can select another font and so needs
    // shaping again.
    for (float size : {20.f, 21.f, 20.f}) {
        request.size = size;
        request.wrap_width = size * 3;
        request.line_height_kind = LayoutStyleRun::LineHeight::Ratio;
        request.line_height = size / 10;
        EXPECT_TRUE(layout_text_uniform(fonts, "aa bb", request));
    }
    EXPECT_EQ(shaped_text_count(), before + 1);
    request.weight = 700;
    EXPECT_TRUE(layout_text_uniform(fonts, "aa bb", request));
    EXPECT_EQ(shaped_text_count(), before + 2);
}

}  // namespace
}  // namespace stage
