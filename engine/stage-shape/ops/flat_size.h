// Estimates how many lines curves will need before any are made: a few numbers in a document could otherwise
// ask for more memory than there is.
#pragma once

#include <string_view>

#include "base/result.h"
#include "curve/path.h"

namespace stage {

// Used before paths are turned into polygons.
Result<void, std::string_view> check_flat_size(PathView path, double tolerance);

// Used for the outlines of strokes, which may have round corners.
Result<void, std::string_view> check_outline_size(PathView path, double width, double tolerance);

}  // namespace stage
