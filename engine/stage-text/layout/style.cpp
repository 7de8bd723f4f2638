/*
 * Refuses style runs whose values are out of range or which the registered fonts can't serve.
 * Range checks need only the run, while font checks also need the registry, and both report the
 * first problem they meet. The run's own families come before the fallbacks throughout, both in
 * the list of chosen families and in the search for an axis.
 */
#include "stage-text/layout/style.h"

#include <algorithm>
#include <cmath>

#include "base/message.h"
#include "stage-text/check/ranges.h"

namespace stage {
namespace {

constexpr float max_size = 10000, max_axis = 100000, max_height_ratio = 100, max_pixels = 1000000;

// NaN fails both comparisons and infinity the second, so neither gets through. The same goes for
// is_within.
bool is_positive(float value, float most) {
    return value > 0 && value <= most;
}
bool is_within(float value, float most) {
    return std::abs(value) <= most;
}

// The number is only checked for the kinds Ratio and Pixels. For any other kind its value is
// ignored.
Result<void, TextError> check_line_height(const LayoutStyleRun& run) {
    using enum LayoutStyleRun::LineHeight;
    if (run.line_height_kind == Ratio && !is_positive(run.line_height, max_height_ratio))
        return invalid_text(fill("줄 높이 배수는 0보다 크고 {} 이하여야 한다", max_height_ratio));
    if (run.line_height_kind == Pixels && !is_positive(run.line_height, max_pixels))
        return invalid_text(fill("줄 높이는 0보다 크고 {} 이하여야 한다", max_pixels));
    return {};
}

}  // namespace

// Looks at all four bytes of the tag, from the lowest up. "wght" passes, but a tag filled up with
// zero bytes doesn't.
bool is_printable_tag(FontTag tag) {
    for (int shift = 0; shift < 32; shift += 8)
        if (const uint8_t byte = uint8_t(tag >> shift); byte < 0x20 || byte > 0x7E) return false;
    return true;
}

Result<void, TextError> check_layout_style(const LayoutStyleRun& run) {
    if (run.families.empty()) return invalid_text("가족 이름이 하나도 없다");
    if (!is_positive(run.size, max_size))
        return invalid_text(fill("글꼴 크기는 0보다 크고 {} 이하여야 한다", max_size));
    // Written as a negation so that NaN is refused too. Asking whether the weight is below 1 or
    // above 1000 would let it pass.
    if (!(run.weight >= 1 && run.weight <= 1000)) return invalid_text("굵기는 1~1000이어야 한다");
    for (const auto& [tag, value] : run.variations) {
        if (!is_printable_tag(tag)) return invalid_text("가변 축 태그는 인쇄 가능한 ASCII 4글자여야 한다");
        if (!is_within(value, max_axis))
            return invalid_text(fill("가변 축 값은 절댓값 {} 이하여야 한다", max_axis));
    }
    for (const FontFeature& feature : run.features)
        if (!is_printable_tag(feature.tag))
            return invalid_text("글꼴 기능 태그는 인쇄 가능한 ASCII 4글자여야 한다");
    TRY(check_line_height(run));
    if (!is_within(run.letter_spacing, max_pixels))
        return invalid_text(fill("자간은 절댓값 {} 이하여야 한다", max_pixels));
    return {};
}

// Families A and B with the fallbacks B and C give A, B, C: a name keeps its first place.
std::vector<std::string> chosen_families(const std::vector<std::string>& fallback,
                                         const std::vector<std::string>& families) {
    std::vector<std::string> chosen;
    for (const auto* list : {&families, &fallback})
        for (const std::string& family : *list)
            if (std::ranges::find(chosen, family) == chosen.end()) chosen.push_back(family);
    return chosen;
}

// Only the run's own families must be registered. Fallbacks aren't checked here, but they can
// provide an axis.
Result<void, TextError> run_font_checks(const FontRegistry& fonts, const LayoutStyleRun& run) {
    for (const std::string& family : run.families)
        if (!is_font_family_registered(fonts, family))
            return fail(TextError{TextError::Kind::Family, family});
    if (run.variations.empty()) return {};
    const auto chosen = chosen_families(fonts.fallback_families(), run.families);
    for (const auto& [tag, value] : run.variations) {
        // One face with the axis is enough, whichever chosen family it belongs to.
        const bool found = std::ranges::any_of(fonts.faces(), [&](const FontFaceInfo& face) {
            return std::ranges::find(chosen, face.family) != chosen.end() &&
                   std::ranges::find(face.axes, tag, &FontAxis::tag) != face.axes.end();
        });
        if (!found) return invalid_text(fill("고른 글꼴 어디에도 가변 축 '{}'가 없다", font_tag_text(tag)));
    }
    return {};
}

// A value set in the span comes first, then the span's weight for "wght", then the initial value
// from a font. If no font has the axis, there is no value.
std::optional<double> axis_value_for_span(const FontRegistry& fonts, const TextSpan& span, FontTag tag) {
    const auto own = std::ranges::find(span.axes, tag, &AxisValue::tag);
    if (own != span.axes.end()) return own->value;
    if (tag == font_tag("wght")) return span.weight;
    // Families are the outer loop, so their order decides which face is asked first, not the order
    // of registration.
    for (const auto* list : {&span.families, &fonts.fallback_families()})
        for (const std::string& family : *list)
            for (const FontFaceInfo& face : fonts.faces()) {
                if (face.family != family) continue;
                const auto axis = std::ranges::find(face.axes, tag, &FontAxis::tag);
                if (axis != face.axes.end()) return axis->initial;
            }
    return {};
}

}  // namespace stage
