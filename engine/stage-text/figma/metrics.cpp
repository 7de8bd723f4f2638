/*
 * Turns the relative measures of each span's face into lengths at the span's own size. Spans and
 * faces are matched by index, so context.span_faces must hold a face for each span. Ascent,
 * descent and line gap are settled first, because the automatic line height and the substitute
 * heights are derived from them.
 */
#include <algorithm>
#include <cmath>

#include "stage-text/figma/box.h"

namespace stage {
namespace {

struct LineMetrics {
    double ascent, descent, line_gap;
};

// This release of the font gives 1.16 and 0.288, but design tools use the metrics of its web version.
LineMetrics line_metrics(const TextSpan& span, const FontMetrics& face) {
    if (!span.families.empty() && span.families.front() == "Noto Sans KR" &&
        face.version.starts_with("Version 2.004-H2;"))
        return {1.0, 0.2, 0};
    return {face.ascent, face.descent, face.line_gap};
}

double line_height(const TextSpan& span, const LineMetrics& metrics) {
    switch (span.line_height.kind) {
        case LineHeight::Kind::Auto:
            // Rounds to the nearest whole number, halves upwards: measures of 1.0 and 0.2 at size
            // 16 give 19.2 and so 19, at size 13 they give 15.6 and so 16.
            return std::floor((metrics.ascent + metrics.descent + metrics.line_gap) * span.size + 0.5);
        case LineHeight::Kind::Ratio:
            return span.size * span.line_height.value;
        case LineHeight::Kind::Pixels:
            break;
    }
    return span.line_height.value;
}

}  // namespace

std::vector<FigmaSpanMetrics> measure_spans(const TextSource& source, const TextComposeContext& context) {
    std::vector<FigmaSpanMetrics> all;
    for (size_t i = 0; i < source.spans.size(); ++i) {
        const TextSpan& span = source.spans[i];
        const FontMetrics& face = *context.span_faces[i];
        const LineMetrics metrics = line_metrics(span, face);
        // A height that is absent, zero or negative is estimated. With an ascent of 1.0 the
        // capitals become 0.7 and the small letters 0.49.
        const double cap = face.cap_height.value_or(0) > 0 ? *face.cap_height : 0.7 * metrics.ascent;
        const double x = face.x_height.value_or(0) > 0 ? *face.x_height : 0.7 * cap;
        all.push_back({.size = span.size,
                       .line_height = line_height(span, metrics),
                       .ascent = metrics.ascent * span.size,
                       .descent = metrics.descent * span.size,
                       .cap_height = cap * span.size,
                       .x_height = x * span.size});
    }
    return all;
}

}  // namespace stage
