// Finds the visible area of a layer, which people can point at, drag and align.
#pragma once

#include "curve/flatten.h"
#include "stage-engine/prepared.h"
#include "stage-engine/scene/node.h"
#include "stage-paint/fonts/font_cache.h"

namespace app {

// Returns areas on the layer's canvas, to be filled by FillRule::NonZero. Shapes have their outlines, text
// has the box around its letters, and everything else its whole picture. Masks, mattes and clips reduce the
// area; effects don't extend it. The result is empty if nothing is visible.
stage::Polylines find_drawn_area(const stage::PreparedDocument& document, const stage::SceneLayer& layer,
                                 stage::FontCache& fonts);

// Moves an area from a layer's picture to its canvas. For planes in space, only the part in front of the
// camera is kept.
stage::Polylines place_area(stage::Polylines area, const stage::SceneLayer& layer);

}  // namespace app
