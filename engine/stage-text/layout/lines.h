// Arranges shaped text in lines.
#pragma once

#include "stage-text/layout/shape.h"

namespace stage {

// There must be at least one style run. All coordinates are finite if the options are.
TextLayout build_lines(const ShapedText& text, std::span<const LayoutStyleRun> runs,
                       const LayoutOptions& options);

}  // namespace stage
