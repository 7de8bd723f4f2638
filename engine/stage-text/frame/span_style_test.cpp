/*
 * Checks the conversion of letter case and of span styles with small numbers that can be followed
 * by hand. The style test changes one span step by step, so later expectations build on the
 * earlier settings.
 */
#include "stage-text/frame/span_style.h"

#include <gtest/gtest.h>

namespace stage {
namespace {

TEST(SpanStyle, ChangesLetterCase) {
    const struct {
        const char* text;
        TextCase letter_case;
        bool has_small_caps;
        const char* changed;
        bool small;
    } cases[] = {
        {"Aß", TextCase::AsIs, false, "Aß", false},   {"Aß", TextCase::Upper, false, "ASS", false},
        {"ÀB", TextCase::Lower, false, "àb", false},  {"Abc", TextCase::SmallCaps, true, "Abc", false},
        {"b", TextCase::SmallCaps, false, "B", true}, {"AB", TextCase::SmallCaps, false, "AB", false}};
    for (const auto& c : cases) {
        const CaseResult result = apply_text_case(c.text, c.letter_case, c.has_small_caps);
        EXPECT_EQ(result.text, c.changed);
        EXPECT_EQ(result.small_capitals, c.small);
    }
}

TEST(SpanStyle, ScalesAndShifts) {
    TextSpan span;
    span.size = 10;
    span.baseline_shift = 1;
    span.letter_spacing = 3;
    span.line_height = {LineHeight::Kind::Ratio, 1.2};
    const FontMetrics face;
    SpanStyleRun style = build_layout_style_run(span, face, false, true, 2);
    // 2 * 10 * 0.7, the last factor being that of imitated small capitals.
    EXPECT_FLOAT_EQ(style.run.size, 14);
    EXPECT_FLOAT_EQ(style.run.letter_spacing, 6);
    EXPECT_EQ(style.run.line_height_kind, LayoutStyleRun::LineHeight::Ratio);
    EXPECT_EQ(style.measures.shift, 2);

    span.position = TextPosition::Subscript;
    span.horizontal_scale = 2;
    style = build_layout_style_run(span, face, false, false, 1);
    // The default metrics reduce subscripts to 0.65, and the horizontal scale doubles that: 10 *
    // 0.65 * 2.
    EXPECT_FLOAT_EQ(style.run.size, 13);
    EXPECT_EQ(style.run.line_height_kind, LayoutStyleRun::LineHeight::Pixels);
    // 6.5 * 1.2, without the horizontal scale.
    EXPECT_FLOAT_EQ(style.run.line_height, 7.8);
    EXPECT_EQ(style.measures.stretch, 0.5);
    // The baseline shift of 1 less the subscript offset of 0.35 * 10.
    EXPECT_EQ(style.measures.shift, 1 - 3.5);

    span.letter_case = TextCase::SmallCaps;
    // The feature is added in the first round; in the second the span brings its own, which must
    // not be doubled.
    for (int own = 0; own < 2; ++own) {
        EXPECT_EQ(build_layout_style_run(span, face, true, false, 1).run.features.size(), 1);
        span.features = {{font_tag("smcp"), 0}};
    }
}

}  // namespace
}  // namespace stage
