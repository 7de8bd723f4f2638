/*
 * Checks the box layout with a test font whose letters are mostly 10 wide and whose spaces are 5
 * wide at size 20, so the expected numbers can be added up by hand. The helpers build a source
 * with the figma rules, lay it out and reduce the frame to line tops or line texts. The tests then
 * cover breaking, rounding, list markers, cutting, alignment, trimming and reading order.
 */
#include "stage-text/figma/box.h"

#include <gmock/gmock.h>

#include "stage-text/testing.h"

namespace stage {
namespace {

using ::testing::ElementsAre;
using testing::lefts;

// Lines are 24 high at size 20, since the font has a line gap.
const testing::FontSpec spec{.line_gap = 190};

TextSource source_of(std::string text, double width = 0) {
    TextSource source = testing::source_of(std::move(text), width);
    source.figma_rules = true;
    return source;
}

// The context has to be built from the same fonts and source that the layout gets.
ComposedFrame frame_of(const TextSource& source) {
    const FontRegistry fonts = testing::test_fonts({spec});
    const auto context = build_compose_context(fonts, source);
    auto frame = layout_figma_box(fonts, source, *context, false);
    EXPECT_TRUE(frame) << fmt_text_error(frame.error());
    return std::move(*frame);
}

std::vector<double> tops(const ComposedFrame& frame) {
    std::vector<double> y;
    for (const BlockLine& line : frame.block.lines) y.push_back(line.top);
    return y;
}

// Joins the placed characters of each line. Cut-off text is left out this way, while line breaks
// show up at the end of their line.
std::vector<std::string> lines_of(const TextSource& source) {
    const ComposedFrame frame = frame_of(source);
    const auto context = build_compose_context(testing::test_fonts({spec}), source);
    std::vector<std::string> lines;
    for (const BlockLine& line : frame.block.lines) {
        std::string& text = lines.emplace_back();
        for (uint32_t i = line.first; i < line.end; ++i)
            if (frame.block.placements[i].placed) text += context->cluster_text(i);
    }
    return lines;
}

// In the first case, "aa bb" is exactly 45 wide and the space after it may hang over. At a width
// of 1, each line still takes one letter, so breaking always moves on.
TEST(FigmaBox, BreaksLines) {
    const struct {
        std::string text;
        double width;
        std::vector<std::string> lines;
    } cases[] = {
        {"aa bb cc", 45, {"aa bb ", "cc"}},
        {"aaaa", 29.5, {"aaa", "a"}},  // up to half a pixel too much is ignored
        {"aaaa", 29.4, {"aa", "aa"}},
        {"aaaa", 1, {"a", "a", "a", "a"}},
        {"한국어", 50, {"한국", "어"}},
        {"a\u2028b\v", 90, {"a\u2028", "b\v", ""}},
        {"a\n\nb", 90, {"a\n", "\n", "b"}},
        {"a\n", 90, {"a\n", ""}},
        {"a\tb", 34, {"a\t", "b"}},  // a tab is four spaces wide
    };
    for (const auto& c : cases) EXPECT_EQ(lines_of(source_of(c.text, c.width)), c.lines) << c.text;
    // Two letters with spacing are 22 wide, which is over the limit of 21.5. They fit because the
    // last spacing isn't counted, which makes it 21.
    TextSource spaced = source_of("aa b", 21);
    spaced.spans[0].letter_spacing = 1;
    EXPECT_EQ(lines_of(spaced), (std::vector<std::string>{"aa ", "b"}));  // no spacing after the last letter
}

TEST(FigmaBox, RoundsByItsOwnRules) {
    const ComposedFrame frame = frame_of(source_of("aa.\na"));
    EXPECT_EQ(frame.width, 30);
    EXPECT_THAT(tops(frame), ElementsAre(0, 24));
    EXPECT_EQ(frame.block.lines[0].baseline, 18);  // 16 + (24 - 20) / 2
    TextSource source = source_of("aa");
    source.spans[0].size = 20.5;
    // Two letters are 20.5 wide, and the width is rounded up. The height below stays fractional.
    EXPECT_EQ(frame_of(source).width, 21);
    source.spans[0].line_height = {LineHeight::Kind::Ratio, 1.5};
    EXPECT_EQ(frame_of(source).height, 30.75);
}

TEST(FigmaBox, NumbersLists) {
    TextSource source = source_of("a\nb\nc\nd\ne\nf");
    // Level 0 is treated as level 1 in lists, which is why the third item continues with 2.
    const auto item = [](uint8_t level) { return ParagraphStyle{.level = level, .list = TextList::Ordered}; };
    source.paragraphs = {item(0), item(2), item(1), item(3), {}, item(1)};
    const auto markers = [&] {
        const auto context = build_compose_context(testing::test_fonts(), source);
        std::vector<std::string> texts;
        for (const FigmaParagraph& paragraph : number_paragraphs(source, *context))
            texts.push_back(paragraph.marker);
        return texts;
    };
    // The paragraph without a list resets the counters, so the last item starts again at 1.
    EXPECT_THAT(markers(), ElementsAre("1.", "a.", "2.", "i.", "", "1."));

    source.spans[0].text.clear();
    source.paragraphs = {item(2)};
    for (int i = 0; i < 28; ++i) source.spans[0].text += "a\n";
    // The 27th item is the first to need two letters.
    EXPECT_EQ(markers()[26], "aa.");
    source.paragraphs = {item(3)};
    EXPECT_EQ(markers()[3], "iv.");
    EXPECT_EQ(markers()[27], "xxviii.");

    source.paragraphs = {{.level = 1, .list = TextList::Unordered}};
    const ComposedFrame frame = frame_of(source);
    // The indent is 1.5 times the size of 20 for one level, and the bullet is centered 15 before
    // it.
    EXPECT_EQ(frame.block.placements[0].box.min.x, 30);
    EXPECT_EQ(frame.marks[0].x + frame.marks[0].width / 2, 15);
}

// At both widths used here, the text breaks into three lines of one word each.
TEST(FigmaBox, CutsAndTruncates) {
    TextSource source = source_of("aa bb cc", 25);
    source.box = TextBox::Fixed;
    source.height = 10;
    source.overflow = TextOverflow::Hidden;
    // A line is 24 high and doesn't fit into 10, but the first one is kept.
    EXPECT_EQ(frame_of(source).block.lines.size(), 1);
    source.max_lines = 2;
    source.height = 100;
    const ComposedFrame hidden = frame_of(source);
    EXPECT_THAT(tops(hidden), ElementsAre(0, 24));
    // The last letter was cut off with the third line. It collapses to the end of the second,
    // which is 20 wide.
    EXPECT_EQ(hidden.block.placements[7].line, 1);
    EXPECT_EQ(hidden.block.placements[7].box, (Box{{20, 24}, {20, 48}}));

    // The dots are 20 wide, which leaves room for one letter.
    source.overflow = TextOverflow::Ellipsis;
    source.width = 30;
    const ComposedFrame truncated = frame_of(source);
    ASSERT_EQ(truncated.marks.size(), 1);
    EXPECT_EQ(truncated.marks[0].x, 10);
    // The width of the line includes the dots: 10 for the letter and 20 for them.
    EXPECT_EQ(truncated.block.lines[1].width, 30);
    EXPECT_FALSE(truncated.block.placements[4].placed);
    EXPECT_EQ(truncated.block.placements[4].box.min.x, 30);
}

TEST(FigmaBox, AlignsAndSpaces) {
    // The first line has 15 to spare, the second 20.
    TextSource source = source_of("a b cc", 40);
    // One row for each alignment. The fourth value is the space at the end of the first line: it
    // follows the text, even out of the box when justified, where only the inner space grows by
    // 15.
    const std::vector<double> expected[] = {{0, 10, 15, 25, 0, 10},
                                            {7.5, 17.5, 22.5, 32.5, 10, 20},
                                            {15, 25, 30, 40, 20, 30},
                                            {0, 10, 30, 40, 0, 10}};
    for (auto align : {TextAlign::Start, TextAlign::Center, TextAlign::End, TextAlign::Justify}) {
        source.paragraphs[0].align = align;
        EXPECT_EQ(lefts(frame_of(source)), expected[int(align)]) << int(align);
    }

    source = source_of("a\nb\nc");
    // The values of 100 must not be used. The gaps are 3 + 4 before the list and 5 within it,
    // which gives 24 + 7 = 31 and 31 + 24 + 5 = 60.
    source.paragraphs = {
        {.space_after = 3, .list_spacing = 100},
        {.space_before = 4, .space_after = 100, .list_spacing = 5, .list = TextList::Ordered},
        {.list = TextList::Ordered}};
    EXPECT_THAT(tops(frame_of(source)), ElementsAre(0, 31, 60));
}

TEST(FigmaBox, PlacesTheBlock) {
    TextSource source = source_of("a", 50);
    source.box = TextBox::Fixed;
    source.height = 100;
    source.top_trim = TextTopTrim::CapHeight;  // 0.7 of the ascent: 11.2
    source.trim_bottom = true;
    // Trimming cuts 6.8 at the top and 6 at the bottom of the line, so 11.2 of 24 remain. Half of
    // the other 88.8 puts the middle baseline at 44.4 + 11.2.
    const double baselines[] = {11.2, 55.6, 100};
    for (auto align : {TextVerticalAlign::Top, TextVerticalAlign::Middle, TextVerticalAlign::Bottom}) {
        source.vertical_align = align;
        EXPECT_DOUBLE_EQ(frame_of(source).block.lines[0].baseline, baselines[int(align)]);
    }
}

TEST(FigmaBox, KeepsWordsInReadingOrder) {
    // Two Hebrew words: the first is on the right.
    EXPECT_THAT(lefts(frame_of(source_of("\u05D0 \u05D1"))), ElementsAre(25, 20, 0));
    // The line runs left to right, and only the Hebrew word is reversed: its second letter starts
    // at 15 and its first at 35.
    EXPECT_THAT(lefts(frame_of(source_of("a \u05D0\u05D1"))), ElementsAre(0, 10, 35, 15));
}

}  // namespace
}  // namespace stage
