// Finds out whether layers from two evaluations look the same.
#pragma once

#include "stage-engine/scene/effects/effect_nodes.h"

namespace stage {

bool compare_layer_samples(const SceneLayer& a, const SceneLayer& b);
// Drawings and pictures are the same if they are the same object; everything else is compared by value.
bool compare_contents(const ContentPtr& a, const ContentPtr& b);

}  // namespace stage
