// The border of a rectangle with a different width for each side.
#pragma once

#include "stage-shape/tree.h"

namespace stage {

// The rectangle of a source, with corners that fit its sides. Fails for other sources, which have no sides.
Result<source::Rect, ShapeError> rect_source_for_sides(const PathSource* source);

// The area between the outlines of the larger and the smaller rectangle. `path` is the rectangle's own
// outline.
Result<Path, ShapeError> side_border(const source::Rect& rect, const Affine& transform,
                                     const SideWidths& widths, StrokeAlign align, const Path& path,
                                     double tolerance);

}  // namespace stage
