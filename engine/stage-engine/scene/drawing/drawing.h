// Vectors as the picture of a layer: computes their size and position.
#pragma once

#include "curve/measure.h"
#include "stage-engine/error.h"
#include "stage-engine/scene/node.h"

namespace stage {

// A content, and where its pixels are in the layer's own space.
struct PlacedContent {
    ContentPtr content;
    Affine placement = {};
};

// Rounds to whole pixels, with at least one on each side.
Result<FrameSize, EngineError> round_draw_area(double width, double height);

// A box around everything that the list can touch, with some extra room.
Box drawing_bounds(const DrawList& items);
// Rounds outwards to whole pixels.
Box round_outwards(const Box& box);

void transform_items(DrawList& items, const Affine& by);

// Draws the list in a picture of its own that covers the area, which must be in whole pixels.
Result<PlacedContent, EngineError> place_drawing(DrawList items, const Box& area);

}  // namespace stage
