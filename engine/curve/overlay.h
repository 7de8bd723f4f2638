// Regions: what paths and polygons cover, and their union, difference, intersection and the like.
//
// Contours are Polylines whose lines all count as closed. Results hold no overlaps: each contour turns
// positively (see signed_area) around filled area and negatively around a hole, and both FillRule::NonZero
// and FillRule::EvenOdd fill them alike. They are exact to 2^-29 of the size of all that goes in.
#pragma once

#include "curve/flatten.h"

namespace stage {

enum class OverlayRule : uint8_t {
    Intersect,
    Union,
    Difference,
    Xor
};  // Difference: the first minus the second

// The subpaths as polygons of three points or more; open ones count as closed, shorter ones are dropped.
Result<Polylines, std::string_view> path_to_contours(PathView path, double tolerance);
// One closed subpath for each contour.
Path contours_to_path(const Polylines& contours);

// The region that the contours fill under the rule.
Polylines overlay_contours(const Polylines& contours, FillRule rule);
// The region made of two, each filled under the same rule.
Polylines overlay_contours(const Polylines& a, const Polylines& b, OverlayRule how, FillRule rule);

// The same on paths, flattened with the tolerance.
Result<Path, std::string_view> simplify_path(PathView path, FillRule rule, double tolerance);
Result<Path, std::string_view> boolean_paths(PathView a, PathView b, OverlayRule how, FillRule rule,
                                             double tolerance);

}  // namespace stage
