// Reads outlines as the design page writes them.
#pragma once

#include <string_view>

#include "base/result.h"
#include "curve/path.h"

namespace app::preview {

// Reads text like "M 0 0 L 10 0 Q … C … Z": commands followed by their points, as absolute positions in plain
// decimals.
stage::Result<stage::Path, std::string> parse_design_path(std::string_view text);

}  // namespace app::preview
