// Draws the parts of a shape layer, with clouds of points among them.
#pragma once

#include "stage-engine/scene/content.h"

namespace stage {

Result<PlacedContent, EngineError> build_cloud_scene(const LayerScope& scope, const CheckedLayer& layer,
                                                     const PartNodes& parts, double time,
                                                     const PartsPlace& place);

}  // namespace stage
