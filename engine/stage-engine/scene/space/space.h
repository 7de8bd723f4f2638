// Places layers in space.
#pragma once

#include "stage-engine/scene/content.h"

namespace stage {

// Returns the plane of the layer's content, and moves the node to where the plane is projected. Returns null
// if nothing of it is visible.
Result<std::shared_ptr<const LayerPlane>, EngineError> stand_in_space(const LayerScope& scope,
                                                                      const Transform3D& transform,
                                                                      SceneLayer& node);

}  // namespace stage
