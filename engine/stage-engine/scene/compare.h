// Whether layers of two evaluations show the same.
#pragma once

#include "stage-engine/scene/effects/effect_nodes.h"

namespace stage {

bool compare_layer_samples(const SceneLayer& a, const SceneLayer& b);
// Drawings and pictures are compared by their objects, all else by what it holds.
bool compare_contents(const ContentPtr& a, const ContentPtr& b);

}  // namespace stage
