// Dashes.
#pragma once

#include "curve/path.h"

namespace stage {

// Into how many pieces dashes may cut one stroke, by estimate, and all strokes of a drawing.
constexpr uint32_t max_dash_pieces = 131'072;
constexpr uint32_t max_dash_piece_total = 262'144;

// The dashes of a path as open subpaths: exact pieces of its lines and curves. Lengths are measured along the
// curves and run on over corners; each subpath starts the pattern anew. A dash that runs over the start of a
// closed subpath stays in one piece. A pattern of an odd number of lengths is repeated, and one without any
// length gives the path itself. The caller bounds the number of dashes.
Path dash_path(PathView path, std::span<const double> dashes, double offset);

}  // namespace stage
