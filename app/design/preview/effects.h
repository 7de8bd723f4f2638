// The limits of effects and planes, and how effects are run by the engine.
#pragma once

#include "design/preview/item.h"
#include "stage-engine/scene/node.h"

namespace app::preview {

// Gives how far around itself the effect may change the canvas.
Drawn<double> check_effect_scope(const Effect& effect);
// It changes with what lies behind.
bool reads_backdrop(const Effect& effect);

// Gives where a plane lies on the canvas.
Drawn<Box> project_plane(const Plane& plane);

// `view`: from the canvas to the pixels of the layer that they are applied to.
Drawn<std::vector<std::shared_ptr<const stage::EffectNode>>> build_effect_nodes(const Effect& effect,
                                                                                const Affine& view);

}  // namespace app::preview
