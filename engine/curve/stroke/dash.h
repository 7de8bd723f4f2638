// Cuts paths into dashes.
#pragma once

#include "curve/path.h"

namespace stage {

// The estimated number of pieces that dashes may cut a single stroke into, and all strokes of a drawing
// together.
constexpr uint32_t max_dash_pieces = 131'072;
constexpr uint32_t max_dash_piece_total = 262'144;

// The dashes of a path as open subpaths, which are exact pieces of its lines and curves. Lengths are measured
// along the curves and continue around corners; the pattern starts again with each subpath. A dash across the
// start of a closed subpath stays in one piece. A pattern with an odd number of lengths is repeated, and one
// whose lengths are all 0 returns the path itself. The caller must limit the number of dashes.
Path dash_path(PathView path, std::span<const double> dashes, double offset);

}  // namespace stage
