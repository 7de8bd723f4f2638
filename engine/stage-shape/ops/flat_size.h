// How much curves become as lines, known before any line is made: a few numbers of a document can ask for
// more memory than there is.
#pragma once

#include <string_view>

#include "base/result.h"
#include "curve/path.h"

namespace stage {

// For all that turns paths into polygons.
Result<void, std::string_view> check_flat_size(PathView path, double tolerance);

// For outlines of strokes, whose corners may be round.
Result<void, std::string_view> check_outline_size(PathView path, double width, double tolerance);

}  // namespace stage
