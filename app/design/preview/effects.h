// The limits of effects and planes, and how effects are run by the engine.
#pragma once

#include "design/preview/item.h"
#include "stage-engine/scene/node.h"

namespace app::preview {

// Checks the effect, and returns how far around itself it may change the canvas.
Drawn<double> check_effect_scope(const Effect& effect);
// Tells whether the effect's look depends on what lies behind it.
bool reads_backdrop(const Effect& effect);

// Returns the area of the canvas that the plane covers.
Drawn<Box> project_plane(const Plane& plane);

// `view` maps the canvas to the pixels of the layer that the effects are applied to.
Drawn<std::vector<std::shared_ptr<const stage::EffectNode>>> build_effect_nodes(const Effect& effect,
                                                                                const Affine& view);

}  // namespace app::preview
