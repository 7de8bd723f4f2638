// What of a layer can be seen: what people point at, take hold of and line up.
#pragma once

#include "curve/flatten.h"
#include "stage-engine/prepared.h"
#include "stage-engine/scene/node.h"
#include "stage-paint/fonts/font_cache.h"

namespace app {

// As areas of the canvas that the layer lies on, which FillRule::NonZero fills. Shapes have their outlines,
// text the box around its letters, and everything else its whole picture. Masks, mattes and clips cut it;
// what effects add doesn't count. Empty where nothing is drawn.
stage::Polylines find_drawn_area(const stage::PreparedDocument& document, const stage::SceneLayer& layer,
                                 stage::FontCache& fonts);

}  // namespace app
