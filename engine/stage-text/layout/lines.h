// Shaped text in lines.
#pragma once

#include "stage-text/layout/shape.h"

namespace stage {

// The text isn't empty of style runs. All coordinates are finite as long as the options are.
TextLayout build_lines(const ShapedText& text, std::span<const LayoutStyleRun> runs,
                       const LayoutOptions& options);

}  // namespace stage
