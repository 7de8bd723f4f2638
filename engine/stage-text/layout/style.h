// Checks styles before text is set, and finds the fonts for them.
#pragma once

#include <optional>

#include "stage-text/fonts/fonts.h"
#include "stage-text/layout/layout.h"

namespace stage {

Result<void, TextError> check_layout_style(const LayoutStyleRun& run);

// The families of the run, followed by the fallbacks, each only once.
std::vector<std::string> chosen_families(const std::vector<std::string>& fallback,
                                         const std::vector<std::string>& families);

// All families of the run must be registered, and each of its axes must exist in one of the chosen fonts.
Result<void, TextError> run_font_checks(const FontRegistry& fonts, const LayoutStyleRun& run);

// The value of the axis in this span before an animator changes it.
std::optional<double> axis_value_for_span(const FontRegistry& fonts, const TextSpan& span, FontTag tag);

bool is_printable_tag(FontTag tag);

}  // namespace stage
