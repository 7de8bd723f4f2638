/*
 * Walks a text source from its spans through paragraph styles, box, cross-field rules and
 * animators, and returns the first number or combination out of bounds as an Invalid error with a
 * Korean message. Small checks of a range or a colour are combined into checks of a span, a
 * paragraph or a path. TRY passes a failure straight up, so the order of the calls decides which
 * message is seen. The owner string handed down gives a message its subject. Nothing is clamped or
 * changed.
 */
#include "stage-text/check/check.h"

#include <cmath>
#include <limits>

#include "base/message.h"
#include "stage-text/check/ranges.h"

namespace stage {

std::unexpected<TextError> invalid_text(std::string text) {
    return fail(TextError{TextError::Kind::Invalid, std::move(text)});
}

std::string property_label(const std::string& owner, std::string_view property) {
    return owner.empty() ? std::string(property) : fill("{}의 {}", owner, property);
}

Checked check_range(const std::string& owner, std::string_view property, double value, double min,
                    double max) {
    // Written as what is accepted, so NaN fails the comparison and is refused, as are the
    // infinities when the bounds are finite. Both ends are allowed: a size of 0.1 passes and 0.099
    // doesn't.
    if (value >= min && value <= max) return {};
    return invalid_text(
        fill("{}은(는) {}~{}여야 한다(받은 값 {})", property_label(owner, property), min, max, value));
}

Checked check_color(const std::string& owner, std::string_view property, const Rgba& color) {
    // The negated test refuses NaN as well, while -0.0 compares equal to 0 and passes. The message
    // doesn't say which of the four parts is wrong.
    for (float part : {color.r, color.g, color.b, color.a})
        if (!(part >= 0 && part <= 1))
            return invalid_text(fill("{}의 성분은 0~1이어야 한다", property_label(owner, property)));
    return {};
}

namespace {

// Ranges include their ends, so this smallest normal positive double serves as the lower end where
// 0 itself must be refused.
constexpr double least_above_zero = std::numeric_limits<double>::min();

Checked check_text_stroke(const std::string& owner, std::string_view property, const TextStroke& stroke) {
    TRY(check_color(owner, property, stroke.color));
    TRY(check_range(owner, fill("{} 굵기", property), stroke.style.width, 0, 1000));
    return check_range(owner, fill("{} 꺾임 한도", property), stroke.style.miter_limit, 1, 1000);
}

Checked check_background(const std::string& owner, const TextBackground& background) {
    TRY(check_color(owner, "배경 칠", background.fill));
    if (background.stroke) TRY(check_text_stroke(owner, "배경 선", *background.stroke));
    TRY(check_range(owner, "배경 모서리", background.radius, 0, max_number));
    return check_range(owner, "배경 여백", background.padding, 0, max_number);
}

Checked check_span(const std::string& owner, const TextSpan& span) {
    constexpr RangeRow<TextSpan, double> font[] = {{&TextSpan::size, "글자 크기", 0.1, 10000},
                                                   {&TextSpan::weight, "굵기", 1, 1000}};
    constexpr RangeRow<TextSpan, double> place[] = {
        {&TextSpan::baseline_shift, "기준선 이동", -max_number, max_number},
        {&TextSpan::horizontal_scale, "가로 배율", 0.01, 100},
        {&TextSpan::vertical_scale, "세로 배율", 0.01, 100}};
    TRY(check_ranges(owner, span, font));
    for (const AxisValue& axis : span.axes)
        TRY(check_range(owner, "가변 축 값", axis.value, -100000, 100000));
    for (const Rgba& color : span.fills) TRY(check_color(owner, "칠", color));
    for (const TextStroke& stroke : span.strokes) TRY(check_text_stroke(owner, "선", stroke));
    TRY(check_range(owner, "자간", span.letter_spacing, -max_number, max_number));
    const LineHeight& height = span.line_height;
    // Only Ratio and Pixels have their value checked; with another kind it may hold anything.
    if (height.kind == LineHeight::Kind::Ratio)
        TRY(check_range(owner, "줄 높이 비율", height.value, least_above_zero, 100));
    if (height.kind == LineHeight::Kind::Pixels)
        TRY(check_range(owner, "줄 높이", height.value, least_above_zero, max_number));
    TRY(check_ranges(owner, span, place));
    return span.background ? check_background(owner, *span.background) : Checked{};
}

Checked check_paragraph(const std::string& owner, const ParagraphStyle& style) {
    constexpr RangeRow<ParagraphStyle, double> rows[] = {
        {&ParagraphStyle::start_indent, "시작 들여쓰기", -max_number, max_number},
        {&ParagraphStyle::end_indent, "끝 들여쓰기", -max_number, max_number},
        {&ParagraphStyle::first_line_indent, "첫 줄 들여쓰기", -max_number, max_number},
        {&ParagraphStyle::space_before, "앞 간격", 0, max_number},
        {&ParagraphStyle::space_after, "뒤 간격", 0, max_number},
        {&ParagraphStyle::list_spacing, "목록 간격", 0, max_number}};
    TRY(check_ranges(owner, style, rows));
    // Levels 1 to 5 pass here, but check_rules refuses them later unless figma_rules is set and
    // there is no path. The whole sentence goes in as the property, since property_label just
    // joins it to the owner.
    if (style.level > 5) return invalid_text(property_label(owner, "들여쓰기 단계는 0~5여야 한다"));
    return {};
}

Checked check_frame(const TextSource& source) {
    // Sizes are checked only in the box kinds that use them: a width of 1000000.5 passes in an
    // Auto box but not in a Fixed one.
    if (source.box != TextBox::Auto) TRY(check_range({}, "상자 폭", source.width, 0, max_number));
    if (source.box == TextBox::Fixed) TRY(check_range({}, "상자 높이", source.height, 0, max_number));
    if (source.overflow == TextOverflow::FitFontSize)
        TRY(check_range({}, "가장 작은 글자 크기", source.smallest_font_size, 0.1, 10000));
    TRY(check_range({}, "묶음 기준점 x", source.anchor.x, -max_number, max_number));
    TRY(check_range({}, "묶음 기준점 y", source.anchor.y, -max_number, max_number));
    // Any finite time will do, negative ones too, so there is no range to print.
    if (!std::isfinite(source.time)) return invalid_text("시각이 유한하지 않다");
    return {};
}

Checked check_text_path(const TextPathSpec& path) {
    TRY(check_range({}, "경로 첫 여백", path.first_margin, -max_number, max_number));
    TRY(check_range({}, "경로 끝 여백", path.last_margin, -max_number, max_number));
    TRY(check_range({}, "경로 세기", path.strength, 0, 1));
    TRY(check_range({}, "경로 트림 시작", path.trim_start, 0, 1));
    // The start, by now known to lie in 0 to 1, is the lower bound of the end. With 0.5 and 0.4
    // the message says 0.5~1; equal values pass.
    TRY(check_range({}, "경로 트림 끝", path.trim_end, path.trim_start, 1));
    TRY(check_range({}, "경로 오프셋", path.offset, -1000, 1000));
    for (const PathPoint& point : path.path.points)
        if (!is_finite(point.pos) || !is_finite(point.handle_in) || !is_finite(point.handle_out))
            return invalid_text("경로 좌표가 유한하지 않다");
    return {};
}

Checked check_rules(const TextSource& source) {
    if (source.path) TRY(check_text_path(*source.path));
    // The flag counts only off a path. There it rules out both shrinking overflows but allows
    // lists and levels, hence the early return. With a path, or without the flag, the loop below
    // applies instead.
    if (source.figma_rules && !source.path) {
        if (source.overflow == TextOverflow::Fit || source.overflow == TextOverflow::FitFontSize)
            return invalid_text("피그마 규칙에서는 fit·fit_font_size 넘침을 쓰지 않는다");
        return {};
    }
    for (size_t i = 0; i < source.paragraphs.size(); ++i)
        if (source.paragraphs[i].level != 0 || source.paragraphs[i].list != TextList::None)
            return invalid_text(fill("{}번 문단의 목록·들여쓰기 단계는 피그마 규칙(경로 밖)에서만 쓴다", i));
    return {};
}

}  // namespace

Checked check_text_source(const TextSource& source) {
    for (size_t i = 0; i < source.spans.size(); ++i) TRY(check_span(fill("{}번 구간", i), source.spans[i]));
    for (size_t i = 0; i < source.paragraphs.size(); ++i)
        TRY(check_paragraph(fill("{}번 문단 스타일", i), source.paragraphs[i]));
    TRY(check_frame(source));
    TRY(check_rules(source));
    // The span count goes along because an animator can name a span by its index.
    for (size_t i = 0; i < source.animators.size(); ++i)
        TRY(check_text_animator(fill("{}번 애니메이터", i), source.animators[i], source.spans.size()));
    return {};
}

}  // namespace stage
