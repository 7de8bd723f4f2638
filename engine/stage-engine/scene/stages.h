// What a layer does to its own picture, attached to the layer.
#pragma once

#include "base/result.h"
#include "stage-engine/scene/node.h"

namespace stage {

struct EngineError;

// Refuses what the compositor can't combine. Without anything to do the layer stays as it is.
Result<SceneLayer, EngineError> attach_layer_stages(SceneLayer layer, Stages stages);

}  // namespace stage
