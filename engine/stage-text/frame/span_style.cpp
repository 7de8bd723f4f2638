/*
 * Turns a text span into a style run for the layout, along with the measures the layout isn't
 * told. Letter case comes first: apply_text_case reports whether small capitals must be imitated,
 * and that answer is an input of build_layout_style_run. The run's font size includes the
 * horizontal scale, so the line height and the vertical stretch are adjusted to compensate.
 */
#include "stage-text/frame/span_style.h"

#include <algorithm>

#include "base/text/unicode.h"

namespace stage {
namespace {

constexpr double small_capital = 0.7;

bool has_lower_case(std::string_view text) {
    for (size_t at = 0; at < text.size();)
        if (is_lower_case(next_char(text, at))) return true;
    return false;
}

// The horizontal scale is part of the font size, so sizes and heights grow with it; line heights must not.
void set_line_height(const TextSpan& span, const FontMetrics& face, double size, double scale,
                     LayoutStyleRun& run) {
    using enum LayoutStyleRun::LineHeight;
    // At size 10, a ratio of 1.2 and a horizontal scale of 2, the ratio would give 24 with the
    // widened size; fixed pixels keep it at 12.
    const auto set = [&](LayoutStyleRun::LineHeight kind, double value) {
        run.line_height_kind = kind;
        run.line_height = float(value);
    };
    const bool widened = span.horizontal_scale != 1;
    switch (span.line_height.kind) {
        case LineHeight::Kind::Pixels:
            return set(Pixels, scale * span.line_height.value);
        case LineHeight::Kind::Ratio:
            return widened ? set(Pixels, size * span.line_height.value) : set(Ratio, span.line_height.value);
        case LineHeight::Kind::Auto:
            return widened ? set(Pixels, size * (face.ascent + face.descent + face.line_gap)) : set(Font, 0);
    }
}

}  // namespace

CaseResult apply_text_case(std::string_view text, TextCase letter_case, bool has_small_caps) {
    switch (letter_case) {
        case TextCase::Upper:
            return {upper_case(text)};
        case TextCase::Lower:
            return {lower_case(text)};
        case TextCase::SmallCaps:
            // Text without lower case letters stays as it is, at full size.
            if (!has_small_caps && has_lower_case(text)) return {upper_case(text), true};
            break;
        case TextCase::AsIs:
            break;
    }
    return {std::string(text)};
}

SpanStyleRun build_layout_style_run(const TextSpan& span, const FontMetrics& face, bool has_small_caps,
                                    bool small_capitals, double scale) {
    double part = 1, lift = 0;
    if (span.position == TextPosition::Superscript)
        part = face.superscript_size, lift = face.superscript_offset;
    if (span.position == TextPosition::Subscript) part = face.subscript_size, lift = -face.subscript_offset;

    SpanStyleRun out;
    out.measures.size = scale * span.size;
    // The size already contains the horizontal scale, so it is divided out of the height again.
    out.measures.stretch = span.vertical_scale / span.horizontal_scale;
    // The lift is a share of the full font size, not of the reduced one.
    out.measures.shift = lift * out.measures.size + scale * span.baseline_shift;

    const double size = part * out.measures.size * (small_capitals ? small_capital : 1);
    LayoutStyleRun& run = out.run;
    run.families = span.families;
    for (const AxisValue& axis : span.axes) run.variations.emplace_back(axis.tag, float(axis.value));
    run.features = span.features;
    const FontTag small_caps = font_tag("smcp");
    // A span's own setting for this feature wins, even if it turns the feature off.
    if (has_small_caps && span.letter_case == TextCase::SmallCaps &&
        std::ranges::find(run.features, small_caps, &FontFeature::tag) == run.features.end())
        run.features.push_back({small_caps, 1});
    set_line_height(span, face, size, scale, run);
    run.size = float(size * span.horizontal_scale);
    run.weight = float(span.weight);
    run.letter_spacing = float(scale * span.letter_spacing);
    run.italic = span.italic;
    return out;
}

}  // namespace stage
