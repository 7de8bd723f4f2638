// Regions covered by paths and polygons, and their union, difference, intersection and so on.
//
// Contours are Polylines, all of which count as closed. Results never overlap: each contour turns in the
// positive direction (see signed_area) around a filled area and in the negative direction around a hole, so
// FillRule::NonZero and FillRule::EvenOdd fill them in the same way. They are accurate to 2^-29 of the size
// of the input.
#pragma once

#include "curve/flatten.h"

namespace stage {

enum class OverlayRule : uint8_t {
    Intersect,
    Union,
    Difference,
    Xor
};  // Difference is the first without the second

// Turns subpaths into polygons with at least three points. Open ones count as closed; shorter ones are
// dropped.
Result<Polylines, std::string_view> path_to_contours(PathView path, double tolerance);
// Returns a closed subpath for each contour.
Path contours_to_path(const Polylines& contours);

// The region that the contours fill under this rule.
Polylines overlay_contours(const Polylines& contours, FillRule rule);
// Combines two regions, each filled under the same rule.
Polylines overlay_contours(const Polylines& a, const Polylines& b, OverlayRule how, FillRule rule);

// The same for paths, which are flattened with this tolerance.
Result<Path, std::string_view> simplify_path(PathView path, FillRule rule, double tolerance);
Result<Path, std::string_view> boolean_paths(PathView a, PathView b, OverlayRule how, FillRule rule,
                                             double tolerance);

}  // namespace stage
