// Vectors as the picture of a layer: how much room they need, and where it lies.
#pragma once

#include "curve/measure.h"
#include "stage-engine/error.h"
#include "stage-engine/scene/node.h"

namespace stage {

// A content, and where its pixels lie in the layer's own space.
struct PlacedContent {
    ContentPtr content;
    Affine placement = {};
};

// Whole pixels, at least one on each side.
Result<FrameSize, EngineError> round_draw_area(double width, double height);

// Around everything that the list can touch, with some room to spare.
Box drawing_bounds(const DrawList& items);
// Outwards to whole pixels.
Box round_outwards(const Box& box);

void transform_items(DrawList& items, const Affine& by);

// The list in a picture of its own that covers the area, which is in whole pixels.
Result<PlacedContent, EngineError> place_drawing(DrawList items, const Box& area);

}  // namespace stage
