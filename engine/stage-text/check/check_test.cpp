/*
 * Runs check_text_source over a table of changes to an otherwise default source and compares the
 * exact message, with an empty string for success. Helpers wrap a change to one span, animator or
 * selector into a change to the whole source, so a row holds little more than the field under
 * test. Some rows sit on the edge of a range or just past it, and some break two rules at once to
 * pin down which is reported.
 */
#include "stage-text/check/check.h"

#include <gtest/gtest.h>

#include <cmath>
#include <functional>
#include <limits>

namespace stage {
namespace {

TEST(CheckText, NamesTheFirstFault) {
    using Change = std::function<void(TextSource&)>;
    const auto span = [](std::function<void(TextSpan&)> change) -> Change {
        // Captures by value, since the stored change runs after this helper has returned and its
        // parameter is gone.
        return [=](TextSource& s) { change(s.spans[0]); };
    };
    const auto animator = [](std::function<void(TextAnimator&)> change) -> Change {
        return [=](TextSource& s) { change(s.animators.emplace_back()); };
    };
    const auto selector = [&](std::function<void(RangeSelector&)> change) {
        return animator([=](TextAnimator& a) {
            // The range selector goes second, behind a default wiggle that has to pass, so the
            // messages must count to selector 1.
            a.selectors = {WiggleSelector{}, RangeSelector{}};
            change(std::get<RangeSelector>(a.selectors[1]));
        });
    };
    // The smallest normal double, about 2.2250738585072014e-308, as messages print it without an
    // exponent: 307 zeros after the point, then the digits.
    const std::string tiny = "0." + std::string(307, '0') + "22250738585072014";
    const struct {
        Change change;
        std::string message;
    } cases[] = {
        {[](TextSource&) {}, ""},
        {span([](TextSpan& s) { s.size = 0.1; }), ""},
        {span([](TextSpan& s) { s.size = 0.099; }),
         "0번 구간의 글자 크기은(는) 0.1~10000여야 한다(받은 값 0.099)"},
        {span([](TextSpan& s) { s.weight = NAN; }), "0번 구간의 굵기은(는) 1~1000여야 한다(받은 값 NaN)"},
        {span([](TextSpan& s) { s.fills[0].a = -0.0f; }), ""},
        {span([](TextSpan& s) { s.fills[0].a = -0.01f; }), "0번 구간의 칠의 성분은 0~1이어야 한다"},
        {span([](TextSpan& s) {
             s.strokes = {{{}, {.width = 1001}}};
         }),
         "0번 구간의 선 굵기은(는) 0~1000여야 한다(받은 값 1001)"},
        {span([](TextSpan& s) {
             // Zero is refused because the lower end is the tiny positive number, not 0.
             s.line_height = {LineHeight::Kind::Pixels, 0};
         }),
         "0번 구간의 줄 높이은(는) " + tiny + "~1000000여야 한다(받은 값 0)"},
        {span([](TextSpan& s) {
             // The fields are fill, stroke, radius and padding. The unset stroke is skipped, so
             // the check gets as far as the radius.
             s.background = TextBackground{{}, {}, -1, 0};
         }),
         "0번 구간의 배경 모서리은(는) 0~1000000여야 한다(받은 값 -1)"},
        {[](TextSource& s) { s.paragraphs.resize(2), s.paragraphs[1].space_before = -1; },
         "1번 문단 스타일의 앞 간격은(는) 0~1000000여야 한다(받은 값 -1)"},
        {[](TextSource& s) { s.paragraphs.resize(1), s.paragraphs[0].level = 6; },
         "0번 문단 스타일의 들여쓰기 단계는 0~5여야 한다"},
        {[](TextSource& s) { s.paragraphs.resize(1), s.paragraphs[0].level = 5; },
         "0번 문단의 목록·들여쓰기 단계는 피그마 규칙(경로 밖)에서만 쓴다"},
        {[](TextSource& s) { s.paragraphs.resize(1), s.paragraphs[0].level = 5, s.figma_rules = true; }, ""},
        {[](TextSource& s) { s.width = 1000000.5; }, ""},
        {[](TextSource& s) { s.width = 1000000.5, s.box = TextBox::Fixed; },
         "상자 폭은(는) 0~1000000여야 한다(받은 값 1000000.5)"},
        {[](TextSource& s) { s.smallest_font_size = 0, s.overflow = TextOverflow::FitFontSize; },
         "가장 작은 글자 크기은(는) 0.1~10000여야 한다(받은 값 0)"},
        {[](TextSource& s) { s.time = INFINITY; }, "시각이 유한하지 않다"},
        {[](TextSource& s) { s.overflow = TextOverflow::Fit, s.figma_rules = true; },
         "피그마 규칙에서는 fit·fit_font_size 넘침을 쓰지 않는다"},
        {[](TextSource& s) { s.path = TextPathSpec{}, s.path->trim_start = 0.5, s.path->trim_end = 0.4; },
         "경로 트림 끝은(는) 0.5~1여야 한다(받은 값 0.4)"},
        {[](TextSource& s) {
             // The default margins, strength, trims and offset have to pass before the points are
             // looked at.
             s.path = TextPathSpec{}, s.path->path.points = {{{NAN, 0}, {}, {}}};
         },
         "경로 좌표가 유한하지 않다"},
        {animator([](TextAnimator& a) { a.span = 1; }), "0번 애니메이터의 구간 번호 1이 구간 수보다 크다"},
        {animator([](TextAnimator& a) {
             a.scale = TextVector{1, 1, 1001};
         }),
         "0번 애니메이터의 크기은(는) -1000~1000여야 한다(받은 값 1001)"},
        {animator([](TextAnimator& a) {
             // The third field is the saturation; the colour and hue before it stay unset and are
             // skipped.
             a.fill = ColorAdjust{{}, {}, 1.5, {}, {}};
         }),
         "0번 애니메이터의 칠 채도은(는) -1~1여야 한다(받은 값 1.5)"},
        {animator([](TextAnimator& a) { a.char_value = 0x10FFFF; }), ""},
        {animator([](TextAnimator& a) { a.char_value = 0xD800; }),
         "0번 애니메이터의 문자 값 55296은 유니코드 문자가 아니다"},
        {animator([](TextAnimator& a) {
             a.axes = {{1, 0}};
         }),
         "0번 애니메이터의 가변 축 태그는 인쇄 가능한 ASCII 4글자여야 한다"},
        {selector([](RangeSelector& r) { r.falloff.x1 = 2; }), ""},
        {selector([](RangeSelector& r) { r.falloff.x1 = 2, r.shape = SelectorShape::Custom; }),
         "0번 애니메이터의 1번 선택기의 감쇠 곡선은(는) 0~1여야 한다(받은 값 2)"},
        {selector([](RangeSelector& r) { r.end = -2e6, r.offset = 2e6; }),
         "0번 애니메이터의 1번 선택기의 끝은(는) -1000000~1000000여야 한다(받은 값 -2000000)"},
    };
    for (const auto& c : cases) {
        TextSource source;
        // The changes use spans[0], so there must be a span; having just one also makes 1 the
        // first span index out of range. The source is new for each row, so no change carries
        // over.
        source.spans.resize(1);
        c.change(source);
        const auto checked = check_text_source(source);
        EXPECT_EQ(checked ? "" : checked.error().text, c.message);
    }
}

}  // namespace
}  // namespace stage
