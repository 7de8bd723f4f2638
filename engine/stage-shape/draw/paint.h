// Draws a single path with a fill or a stroke.
#pragma once

#include "stage-shape/geometry.h"

namespace stage {

// `single_source` is set if the shape has only one source and no operators. Strokes with a different width
// for each side need it.
Result<void, ShapeError> build_shape_paint(ShapeDrawOutput& output, const Path& path, const PaintSpec& paint,
                                           const Affine& transform, const PathSource* single_source);

// Clips to the inside of the path, or to the outside. Needs one Pop.
void push_clip_item(ShapeDrawOutput& output, Path path, const Affine& transform, FillRule rule, bool inverse);
// Returns how many groups it has opened: none at full opacity.
Result<size_t, ShapeError> push_opacity_item(ShapeDrawOutput& output, float opacity);
void push_pop_items(ShapeDrawOutput& output, size_t count);

}  // namespace stage
