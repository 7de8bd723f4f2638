// Strokes whose width changes along the path.
#pragma once

#include "curve/flatten.h"
#include "stage-shape/tree.h"

namespace stage {

bool keys_strictly_increasing(std::span<const WidthPoint> points);

// Converts tapers and waves to width points for a path of this length.
Result<std::vector<WidthPoint>, ShapeError> build_taper_profile(const TaperProfile& profile, double length);

// The area of the stroke as polygons that all turn in the same direction, to be filled with
// FillRule::NonZero. The factors of the width points are multiplied by the style's width.
Result<Polylines, ShapeError> build_variable_stroke(PathView path, const StrokeStyle& style,
                                                    std::span<const WidthPoint> widths, double tolerance);

}  // namespace stage
