// Tests whole texts, in the engine's own boxes and along paths.
#include <gmock/gmock.h>

#include <functional>

#include "stage-text/frame/frame.h"
#include "stage-text/testing.h"

namespace stage {
namespace {

using ::testing::DoubleNear;
using ::testing::ElementsAre;
using testing::lefts;
using ::testing::Pointwise;
using testing::source_of;

// Lines are 20 high, with the baseline at 16.
ComposedFrame frame_of(const TextSource& source, const FontRegistry& fonts = testing::test_fonts()) {
    // Goes straight to the layout steps, past check_text_source and the animators, so tests can
    // look at the frame before it is painted.
    const auto context = build_compose_context(fonts, source);
    EXPECT_TRUE(context);
    auto frame = compose_text_frame(fonts, source, *context, false);
    EXPECT_TRUE(frame) << fmt_text_error(frame.error());
    return std::move(*frame);
}

template <class T>
std::vector<double> of_lines(const ComposedFrame& frame, T BlockLine::*member) {
    std::vector<double> values;
    for (const BlockLine& line : frame.block.lines) values.push_back(double(line.*member));
    return values;
}

// Runs the whole of compose_text, unlike frame_of, so the checks and the painting count too. An
// empty string means success.
std::string error_of(const TextSource& source) {
    const auto text = compose_text(testing::test_fonts(), source);
    return text ? "" : fmt_text_error(text.error());
}

TEST(Compose, AnEmptyTextHasTheSizeOfItsBox) {
    TextSource source = source_of("");
    source.width = 300;
    source.height = 200;
    // One row per TextBox value, looked up by its number, so the order Auto, AutoHeight, Fixed
    // matters. Width and height stay set throughout: Auto ignores both, AutoHeight ignores the
    // height.
    const double sizes[][2] = {{0, 0}, {300, 0}, {300, 200}};
    for (TextBox box : {TextBox::Auto, TextBox::AutoHeight, TextBox::Fixed}) {
        source.box = box;
        const auto text = compose_text(testing::test_fonts(), source);
        ASSERT_TRUE(text);
        EXPECT_EQ(text->width, sizes[int(box)][0]);
        EXPECT_EQ(text->height, sizes[int(box)][1]);
        EXPECT_TRUE(composed_text_to_draw_items(*text).empty());
    }
}

TEST(Compose, RefusesWhatItCantSet) {
    TextSource source = source_of("a");
    source.vertical = true;
    EXPECT_EQ(error_of(source), "지원하지 않는 글이다: 세로쓰기는 아직 하지 않는다");
    source = source_of("e");
    source.spans.push_back(source.spans[0]);
    // U+0301 is a combining accent that forms one grapheme with the e of span 0, so span 1 would
    // start inside it.
    source.spans[1].text = "\u0301";
    EXPECT_EQ(error_of(source), "글 모양이 잘못됐다: 1번 구간이 글자(그래핌) 가운데에서 시작한다");
    source = source_of("a\nb", 30);
    // The indent takes the whole width of the second paragraph, 30 - 30 = 0. The first still has
    // room, so the message names paragraph 1.
    source.paragraphs.push_back({.end_indent = 30});
    EXPECT_EQ(error_of(source),
              "글 모양이 잘못됐다: 1번 문단의 줄바꿈 폭(상자 폭에서 들여쓰기를 뺀 값)이 0 이하다");
    source = source_of("a");
    source.path = TextPathSpec{};
    EXPECT_EQ(error_of(source), "글 모양이 잘못됐다: 글자를 놓을 경로의 길이가 0이다");
}

TEST(Compose, SplitsParagraphs) {
    const auto paragraphs = [](TextSource source) {
        std::vector<std::pair<uint32_t, uint32_t>> ranges;
        const auto context = build_compose_context(testing::test_fonts(), source);
        for (const TextParagraph& paragraph : context->paragraphs)
            ranges.push_back({paragraph.first, paragraph.end});
        return ranges;
    };
    TextSource source = source_of("a\r\nb\u2028c\u2029");
    // Ranges count clusters and leave out their end: a is 0, the CR LF pair 1, b 2, the line
    // separator 3, c 4 and the paragraph separator 5. The line separator stays inside its
    // paragraph, and the final break opens an empty one at 6.
    EXPECT_THAT(paragraphs(source), ElementsAre(std::pair{0, 1}, std::pair{2, 5}, std::pair{6, 6}));
    source.path = TextPathSpec{};
    // On a path the breaks don't split, so the six clusters form one paragraph.
    EXPECT_THAT(paragraphs(source), ElementsAre(std::pair{0, 6}));
}

TEST(Compose, StacksParagraphsWithBlankOnes) {
    TextSource source = source_of("a\n\nb");
    source.paragraphs = {{.space_before = 7, .space_after = 1}, {.space_before = 5}, {.space_after = 9}};
    const ComposedFrame frame = frame_of(source);
    // The second top is 20 for the line + 1 after + 5 before = 26, and the third is 26 + 20 = 46.
    // The 7 before the first paragraph and the 9 after the last don't count, so the height is 46 +
    // 20 = 66.
    EXPECT_THAT(of_lines(frame, &BlockLine::top), ElementsAre(0, 26, 46));
    EXPECT_EQ(frame.height, 66);
    EXPECT_EQ(frame.width, 10);
    // Line breaks stand at the end of their lines.
    EXPECT_THAT(lefts(frame), ElementsAre(0, 10, 0, 0));
    EXPECT_THAT(of_lines(frame, &BlockLine::first), ElementsAre(0, 2, 3));
}

TEST(Compose, AlignsLinesWithinTheirIndents) {
    const struct {
        TextAlign align, last;
        double first_line_indent;
        std::vector<double> x;  // of a, b, the space and c
    } cases[] = {
        {TextAlign::Start, {}, 0, {0, 10, 20, 0}},  {TextAlign::Start, {}, 5, {5, 15, 25, 0}},
        {TextAlign::Start, {}, -5, {-5, 5, 15, 0}}, {TextAlign::Center, {}, 0, {4, 14, 24, 9}},
        {TextAlign::End, {}, 0, {8, 18, 28, 18}},   {TextAlign::Justify, TextAlign::End, 0, {0, 10, 20, 18}},
    };
    for (const auto& c : cases) {
        TextSource source = source_of("ab c", 30);
        // The end indent leaves 28 of the 30, so c wraps. Centring puts ab at (28 - 20) / 2 = 4
        // and c at (28 - 10) / 2 = 9, without counting the trailing space; aligning to the end
        // gives 8 and 18.
        source.paragraphs[0] = {.align = c.align,
                                .last_line_align = c.last,
                                .end_indent = 2,
                                .first_line_indent = c.first_line_indent};
        EXPECT_THAT(lefts(frame_of(source)), Pointwise(DoubleNear(1e-4), c.x)) << int(c.align);
    }
}

TEST(Compose, JustifiesOverWhiteSpace) {
    TextSource source = source_of("a b c d", 50);  // three words fit, leaving 10
    source.paragraphs[0].align = TextAlign::Justify;
    // Letters are 10 wide and spaces 5, so the first line takes 40 and its two inner spaces grow
    // by 5 each. The space after c starts at the edge, 50, and gets no share.
    EXPECT_THAT(lefts(frame_of(source)), Pointwise(DoubleNear(1e-4), {0., 10., 20., 30., 40., 50., 0.}));
    source = source_of("a b", 45);
    source.paragraphs[0] = {.align = TextAlign::Justify, .last_line_align = TextAlign::Justify};
    // The text is 25 wide by itself. Its one space takes the 20 left over, which puts b at 10 + 5
    // + 20 = 35.
    EXPECT_THAT(lefts(frame_of(source)), Pointwise(DoubleNear(1e-4), {0., 10., 35.}));
    // From right to left, the first word is on the right; so is a single word.
    source.direction = TextDirection::RightToLeft;
    source.spans[0].text = "\u05D0 \u05D1";
    // These letters are 20 wide, so two of them and the space fill the 45 exactly.
    EXPECT_THAT(lefts(frame_of(source)), Pointwise(DoubleNear(1e-4), {25., 20., 0.}));
    source.spans[0].text = "\u05D0";
    EXPECT_THAT(lefts(frame_of(source)), Pointwise(DoubleNear(1e-4), {25.}));

    // A line separator ends a line like the end of a paragraph does; other forced breaks don't.
    source = source_of("a\u2028b\vc", 50);
    source.paragraphs[0] = {.align = TextAlign::Justify, .last_line_align = TextAlign::End};
    std::vector<double> x;
    for (const BlockLine& line : frame_of(source).block.lines) x.push_back(line.x);
    // The line of a ends at a line separator and so follows last_line_align, 50 - 10 = 40, as does
    // c in the last line. The line of b ends at a vertical tab and stays justified, at 0.
    EXPECT_THAT(x, ElementsAre(40, 0, 40));
}

TEST(Compose, CutsWhatTheBoxCantHold) {
    TextSource source = source_of("aa bb cc", 25);
    source.box = TextBox::Fixed;
    source.height = 45;
    source.overflow = TextOverflow::Hidden;
    ComposedFrame frame = frame_of(source);
    // Three lines would need 60, and 45 holds two whole ones. Letters that are cut keep their
    // entry in placements, marked as not placed and without glyphs.
    EXPECT_EQ(frame.block.lines.size(), 2);
    EXPECT_FALSE(frame.block.placements.back().placed);
    EXPECT_EQ(frame.block.placements.back().glyphs.count, 0);
    source.max_lines = 1;
    EXPECT_EQ(frame_of(source).block.lines.size(), 1);

    source.max_lines = 0;
    source.height = 1;  // the first line always shows
    source.overflow = TextOverflow::Ellipsis;
    frame = frame_of(source);
    ASSERT_EQ(frame.marks.size(), 1);
    EXPECT_EQ(frame.marks[0].x, 0);  // the dots are 20 wide and leave no room for a letter
    source.width = 32;
    frame = frame_of(source);
    // Now 32 - 20 = 12 leaves room for one letter, so the dots follow it at 10.
    EXPECT_EQ(frame.marks[0].x, 10);
    EXPECT_EQ(frame.marks[0].runs[0].run.glyphs.size(), 1);
    // Without an ellipsis in the font, the mark takes three glyphs instead of one.
    frame = frame_of(source, testing::test_fonts({{.has_ellipsis = false}}));
    EXPECT_EQ(frame.marks[0].runs[0].run.glyphs.size(), 3);

    source.overflow = TextOverflow::Clip;
    EXPECT_EQ(frame_of(source).clip, (Box{{0, 0}, {32, 1}}));
}

TEST(Compose, ShrinksFontsToFitTheBox) {
    TextSource source = source_of("aaaa", 400);
    source.box = TextBox::Fixed;
    source.overflow = TextOverflow::FitFontSize;
    source.smallest_font_size = 1.6;
    // A line is 20 high at scale 1. For 9.9904 the exact scale would be 0.49952, and it comes out
    // lower, at 0.499, so the text still fits. A height of 1 would need 0.05, but the smallest
    // size stops it at 1.6 / 20 = 0.08.
    const struct { double height, scale; } cases[] = {{20, 1}, {10, 0.5}, {9.9904, 0.499}, {1, 0.08}};
    for (const auto& [height, scale] : cases) {
        source.height = height;
        EXPECT_DOUBLE_EQ(frame_of(source).scale, scale) << height;
    }
    // The height is still 1, but the smallest size now equals the font size, so nothing may
    // shrink.
    source.smallest_font_size = 20;
    EXPECT_EQ(frame_of(source).scale, 1);

    source.overflow = TextOverflow::Fit;
    source.height = 10;
    source.paragraphs[0].align = TextAlign::End;
    const ComposedFrame frame = frame_of(source);
    EXPECT_EQ(frame.scale, 0.5);
    // At half scale the letters are 5 wide while the box keeps its full width: 400 - 4 * 5 = 380.
    EXPECT_THAT(lefts(frame), ElementsAre(380, 385, 390, 395));
}

TEST(Compose, TrimsAndPlacesTheBlock) {
    TextSource source = source_of("a", 100);
    source.box = TextBox::Fixed;
    source.height = 100;
    source.top_trim = TextTopTrim::CapHeight;
    source.trim_bottom = true;
    // The visible part is 0.7 of 20 high and ends at the baseline.
    const double baselines[] = {14, 57, 100};
    for (auto align : {TextVerticalAlign::Top, TextVerticalAlign::Middle, TextVerticalAlign::Bottom}) {
        source.vertical_align = align;
        EXPECT_DOUBLE_EQ(frame_of(source).block.lines[0].baseline, baselines[int(align)]);
    }
    source.box = TextBox::AutoHeight;
    EXPECT_DOUBLE_EQ(frame_of(source).height, 14);
}

TEST(Compose, FollowsAPath) {
    TextSource source = source_of("a\nb");  // here a break counts as a space
    source.path = TextPathSpec{};
    source.path->path.points = {{{0, 0}, {}, {}}, {{0, 100}, {}, {}}};
    source.path->first_margin = 10;
    const FontRegistry fonts = testing::test_fonts();
    const ComposedFrame frame = frame_of(source, fonts);
    const auto places = place_on_path(*source.path, frame.block);
    ASSERT_TRUE(places);
    // On the straight line a takes 10 and the break 5, so the middle of b is at 15 + 5 = 20. The
    // first margin adds 10, which puts it 30 along a path that runs down the y axis, turned by a
    // quarter.
    const Point middle{20, frame.block.lines[0].baseline}, b = middle + (*places)[2].shift;
    EXPECT_NEAR(b.x, 0, 1e-6);
    EXPECT_NEAR(b.y, 30, 1e-3);
    EXPECT_NEAR((*places)[2].angle, M_PI / 2, 1e-6);
    EXPECT_TRUE(compose_text(fonts, source));
}

TEST(Compose, DrawsInOrder) {
    TextSource source = source_of("a b", 100);
    source.box = TextBox::Fixed;
    source.overflow = TextOverflow::Clip;
    TextSpan& span = source.spans[0];
    span.underline = span.strikethrough = true;
    span.background = TextBackground{{}, TextStroke{{}, {.width = 0}}, 100, 0};
    // Strokes of width 0 draw nothing: the one on the background adds no S to the order, and of
    // these two only the second gives an s.
    span.strokes = {{{}, {.width = 0}}, {{}, {.width = 2}}};
    const auto text = compose_text(testing::test_fonts(), source);
    ASSERT_TRUE(text);
    std::string order;
    for (const DrawItem& item : composed_text_to_draw_items(*text)) {
        const auto* run = std::get_if<GlyphRun>(&item);
        // The letter is picked by the item's position in the variant, so reordering its
        // alternatives means changing this string too.
        order += run ? (run->stroke ? "s" : "g") : std::string(1, "FS?i?BC?P"[item.index()]);
    }
    // Two backgrounds, an underline, three characters with fill and stroke, and the line through them.
    EXPECT_EQ(order, "CFFFgsgsgsFP");
}

TEST(Compose, EndsLinesThroughTextWithItsLastLetter) {
    TextSource source = source_of("aa bb", 55);
    source.box = TextBox::Fixed;
    source.max_lines = 1;
    source.figma_rules = true;
    source.spans[0].strikethrough = true;
    const auto ends_at = [&] {
        const auto text = compose_text(testing::test_fonts(), source);
        EXPECT_TRUE(text);
        EXPECT_EQ(text->foregrounds.size(), 1);
        return bounding_box(std::get<FillItem>(text->foregrounds[0]).path).max.x;
    };
    EXPECT_EQ(ends_at(), 45);  // spaces are 5 wide
    source.width = 35;
    source.overflow = TextOverflow::Hidden;
    // Both words need 45, so bb wraps and max_lines cuts it. The line stops after aa, at 20, and
    // leaves out the trailing space.
    EXPECT_EQ(ends_at(), 20);
    source.width = 45;
    // This needs 55, so bbbb wraps and is cut. What stays is a, the space and the dots: 10 + 5 +
    // 20 = 35.
    source.spans[0].text = "a bbbb";
    source.overflow = TextOverflow::Ellipsis;
    EXPECT_EQ(ends_at(), 35);  // across the space before the dots, which are 20 wide
}

}  // namespace
}  // namespace stage
