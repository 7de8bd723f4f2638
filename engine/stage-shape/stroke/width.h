// Strokes whose width changes along the path.
#pragma once

#include "curve/flatten.h"
#include "stage-shape/tree.h"

namespace stage {

bool keys_strictly_increasing(std::span<const WidthPoint> points);

// Tapers and waves as width points, for a path of that length.
Result<std::vector<WidthPoint>, ShapeError> build_taper_profile(const TaperProfile& profile, double length);

// The stroke's area as polygons that all turn the same way: fill them with FillRule::NonZero. The factors of
// the width points multiply the style's width.
Result<Polylines, ShapeError> build_variable_stroke(PathView path, const StrokeStyle& style,
                                                    std::span<const WidthPoint> widths, double tolerance);

}  // namespace stage
