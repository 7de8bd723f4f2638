// Turns pictures and freehand strokes in the tree into items of a draw list.
#pragma once

#include "stage-shape/geometry.h"

namespace stage {

Result<void, ShapeError> draw_mesh_item(ShapeDrawOutput& output, const MeshSpec& mesh,
                                        const Affine& transform);
Result<void, ShapeError> draw_freehand_item(ShapeDrawOutput& output, const FreehandSpec& freehand,
                                            const Affine& transform);

}  // namespace stage
