/*
 * Checks one animator: the span it names, its selectors, then the properties it changes, in that
 * fixed order, stopping at the first failure. Tables of member pointers cover the plain numbers
 * through check_ranges, while vectors, pairs and colour adjustments have helpers that succeed at
 * once when the optional value is unset. Helpers get their owner label ready-made, so a selector's
 * messages name both the animator and the selector.
 */
#include "base/message.h"
#include "stage-text/check/check.h"
#include "stage-text/check/ranges.h"
#include "stage-text/layout/style.h"

namespace stage {
namespace {

Checked check_wiggle_selector(const std::string& owner, const WiggleSelector& selector) {
    constexpr RangeRow<WiggleSelector, double> rows[] = {
        {&WiggleSelector::max_amount, "가장 큰 양", -1, 1},
        {&WiggleSelector::min_amount, "가장 작은 양", -1, 1},
        {&WiggleSelector::per_second, "초당 흔들기", 0, 1000},
        {&WiggleSelector::correlation, "상관도", 0, 1},
        {&WiggleSelector::temporal_phase, "시간 위상", -max_number, max_number},
        {&WiggleSelector::spatial_phase, "공간 위상", -max_number, max_number}};
    return check_ranges(owner, selector, rows);
}

Checked check_range_selector(const std::string& owner, const RangeSelector& selector) {
    constexpr RangeRow<RangeSelector, double> rows[] = {
        {&RangeSelector::offset, "오프셋", -max_number, max_number},
        {&RangeSelector::amount, "양", -1, 1},
        {&RangeSelector::smoothness, "매끄러움", 0, 1},
        {&RangeSelector::ease_high, "높은 늦추기", -1, 1},
        {&RangeSelector::ease_low, "낮은 늦추기", -1, 1}};
    TRY(check_range(owner, "시작", selector.start, -max_number, max_number));
    // An unset end is skipped. Start and end come ahead of the table, so an end of -2e6 is
    // reported even when the offset, 2e6, is out of range too.
    if (selector.end) TRY(check_range(owner, "끝", *selector.end, -max_number, max_number));
    TRY(check_ranges(owner, selector, rows));
    // The falloff fields are checked only for the Custom shape; with another shape an x1 of 2
    // passes.
    if (selector.shape != SelectorShape::Custom) return {};
    TRY(check_range(owner, "감쇠 안쪽 시작", selector.falloff_start, 0, 1));
    // falloff_start has passed by now, so it can serve as the lower bound: a start of 0.6 needs an
    // end from 0.6 to 1.
    TRY(check_range(owner, "감쇠 안쪽 끝", selector.falloff_end, selector.falloff_start, 1));
    // The binding needs falloff to have exactly four members, so adding one stops the build here.
    // The four share one label, so the message gives the bad value but not which coordinate it is.
    const auto& [x1, y1, x2, y2] = selector.falloff;
    for (double value : {x1, y1, x2, y2}) TRY(check_range(owner, "감쇠 곡선", value, 0, 1));
    return {};
}

// The limit is used with both signs, and the axes share one label. For a scale, with a limit of
// 1000, {1, 1, 1001} passes x and y and fails on z. An unset z passes.
Checked check_text_vector(const std::string& owner, std::string_view property,
                          const std::optional<TextVector>& vector, double limit) {
    if (!vector) return {};
    TRY(check_range(owner, property, vector->x, -limit, limit));
    TRY(check_range(owner, property, vector->y, -limit, limit));
    return vector->z ? check_range(owner, property, *vector->z, -limit, limit) : Checked{};
}

// Takes both bounds, unlike check_text_vector, because blur starts at 0 while line spacing may be
// negative.
Checked check_pair(const std::string& owner, std::string_view property, const std::optional<Point>& pair,
                   double min, double max) {
    if (!pair) return {};
    TRY(check_range(owner, property, pair->x, min, max));
    return check_range(owner, property, pair->y, min, max);
}

Checked check_colour_adjust(const std::string& owner, std::string_view property,
                            const std::optional<ColorAdjust>& adjust) {
    if (!adjust) return {};
    if (adjust->color) TRY(check_color(owner, property, *adjust->color));
    // The part is a pattern whose braces take the property, so the saturation of a fill is named
    // "칠 채도". An unset number passes.
    const auto check = [&](std::string_view part, std::optional<double> value, double min, double max) {
        return value ? check_range(owner, fill(part, property), *value, min, max) : Checked{};
    };
    TRY(check("{} 색상", adjust->hue, -max_number, max_number));
    TRY(check("{} 채도", adjust->saturation, -1, 1));
    TRY(check("{} 명도", adjust->lightness, -1, 1));
    return check("{} 불투명도", adjust->opacity, 0, 1);
}

Checked check_axes(const std::string& owner, const std::vector<AxisValue>& axes) {
    for (const AxisValue& axis : axes) {
        // The tag goes first, so a bad tag hides a bad value of the same axis. The number 1 as a
        // tag doesn't spell four printable characters and is refused.
        if (!is_printable_tag(axis.tag))
            return invalid_text(fill("{}의 가변 축 태그는 인쇄 가능한 ASCII 4글자여야 한다", owner));
        TRY(check_range(owner, "가변 축 값", axis.value, -100000, 100000));
    }
    return {};
}

Checked check_characters(const std::string& owner, const TextAnimator& animator) {
    constexpr RangeRow<TextAnimator, std::optional<double>> rows[] = {
        {&TextAnimator::stroke_width, "선 굵기", -1000, 1000},
        {&TextAnimator::letter_spacing, "자간", -max_number, max_number}};
    TRY(check_ranges(owner, animator, rows));
    TRY(check_pair(owner, "줄 간격", animator.line_spacing, -max_number, max_number));
    if (animator.char_offset)
        TRY(check_range(owner, "문자 오프셋", *animator.char_offset, -max_number, max_number));
    // Accepts what Unicode calls scalar values: up to 0x10FFFF, without the surrogates 0xD800 to
    // 0xDFFF, which stand for no character by themselves. The message prints decimals, so 0xD800
    // shows as 55296.
    if (const auto value = animator.char_value;
        value && (*value >= 0x110000 || (*value >= 0xD800 && *value < 0xE000)))
        return invalid_text(fill("{}의 문자 값 {}은 유니코드 문자가 아니다", owner, *value));
    return {};
}

}  // namespace

Checked check_text_animator(const std::string& owner, const TextAnimator& animator, size_t span_count) {
    constexpr RangeRow<TextAnimator, std::optional<double>> turns[] = {
        {&TextAnimator::skew, "기울이기", -85, 85},
        {&TextAnimator::skew_axis, "기울이기 축", -max_number, max_number},
        {&TextAnimator::rotation, "회전", -max_number, max_number},
        {&TextAnimator::x_rotation, "x 회전", -max_number, max_number},
        {&TextAnimator::y_rotation, "y 회전", -max_number, max_number},
        {&TextAnimator::opacity, "불투명도", 0, 1}};
    // Indices count from 0, so with one span only 0 passes. An animator that names no span skips
    // this.
    if (animator.span && *animator.span >= span_count)
        return invalid_text(fill("{}의 구간 번호 {}이 구간 수보다 크다", owner, *animator.span));
    for (size_t i = 0; i < animator.selectors.size(); ++i) {
        const std::string label = fill("{}의 {}번 선택기", owner, i);
        const auto* range = std::get_if<RangeSelector>(&animator.selectors[i]);
        // A selector that isn't a range has to be a wiggle, since std::get throws on anything
        // else. Another alternative in the variant would need its own branch here.
        TRY(range ? check_range_selector(label, *range)
                  : check_wiggle_selector(label, std::get<WiggleSelector>(animator.selectors[i])));
    }
    TRY(check_text_vector(owner, "기준점", animator.anchor, max_number));
    TRY(check_text_vector(owner, "위치", animator.position, max_number));
    TRY(check_text_vector(owner, "크기", animator.scale, 1000));
    TRY(check_ranges(owner, animator, turns));
    TRY(check_colour_adjust(owner, "칠", animator.fill));
    TRY(check_colour_adjust(owner, "선", animator.stroke));
    TRY(check_characters(owner, animator));
    TRY(check_pair(owner, "흐림", animator.blur, 0, 1000));
    TRY(check_axes(owner, animator.axes));
    if (animator.path_strength) TRY(check_range(owner, "경로 세기", *animator.path_strength, 0, 1));
    return {};
}

}  // namespace stage
