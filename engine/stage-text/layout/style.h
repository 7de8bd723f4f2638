// The checks of a style before text is set in it, and the fonts that it stands for.
#pragma once

#include <optional>

#include "stage-text/fonts/fonts.h"
#include "stage-text/layout/layout.h"

namespace stage {

Result<void, TextError> check_layout_style(const LayoutStyleRun& run);

// The run's families, then those to fall back on, each once.
std::vector<std::string> chosen_families(const std::vector<std::string>& fallback,
                                         const std::vector<std::string>& families);

// All families of the run must be registered, and each of its axes be one of some chosen font.
Result<void, TextError> run_font_checks(const FontRegistry& fonts, const LayoutStyleRun& run);

// What the axis stands at in the span, before an animator moves it.
std::optional<double> axis_value_for_span(const FontRegistry& fonts, const TextSpan& span, FontTag tag);

bool is_printable_tag(FontTag tag);

}  // namespace stage
