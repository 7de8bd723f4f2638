// One path with one fill or stroke, as items of a draw list.
#pragma once

#include "stage-shape/geometry.h"

namespace stage {

// `single_source` is the only source of a shape without operators: strokes with a width for each side need
// it.
Result<void, ShapeError> build_shape_paint(ShapeDrawOutput& output, const Path& path, const PaintSpec& paint,
                                           const Affine& transform, const PathSource* single_source);

// Clips to the path's region, or to all that lies outside it. Costs one Pop.
void push_clip_item(ShapeDrawOutput& output, Path path, const Affine& transform, FillRule rule, bool inverse);
// Gives how many groups it has opened: none for full opacity.
Result<size_t, ShapeError> push_opacity_item(ShapeDrawOutput& output, float opacity);
void push_pop_items(ShapeDrawOutput& output, size_t count);

}  // namespace stage
