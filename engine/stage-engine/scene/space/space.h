// Layers that stand in space.
#pragma once

#include "stage-engine/scene/content.h"

namespace stage {

// The plane of the layer's content; the node moves to where its projection lies. Null when nothing of it can
// be seen.
Result<std::shared_ptr<const LayerPlane>, EngineError> stand_in_space(const LayerScope& scope,
                                                                      const Transform3D& transform,
                                                                      SceneLayer& node);

}  // namespace stage
