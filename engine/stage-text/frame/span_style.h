// Converts spans to what the layout needs.
#pragma once

#include "stage-text/fonts/font_check.h"
#include "stage-text/layout/layout.h"

namespace stage {

struct CaseResult {
    std::string text;
    bool small_capitals = false;  // capitals to be drawn smaller
};
CaseResult apply_text_case(std::string_view text, TextCase letter_case, bool has_small_caps);

// What the layout doesn't need to know about a span's style.
struct SpanMeasures {
    double stretch = 1;  // its height relative to its width
    double size = 0;     // the font size before it was reduced or widened
    double shift = 0;    // of the baseline, positive upwards
};

struct SpanStyleRun {
    LayoutStyleRun run;  // without its range
    SpanMeasures measures;
};
SpanStyleRun build_layout_style_run(const TextSpan& span, const FontMetrics& face, bool has_small_caps,
                                    bool small_capitals, double scale);

}  // namespace stage
