// The parts of a shape layer as its picture: drawings, and clouds of points between them.
#pragma once

#include "stage-engine/scene/content.h"

namespace stage {

Result<PlacedContent, EngineError> build_cloud_scene(const LayerScope& scope, const CheckedLayer& layer,
                                                     const PartNodes& parts, double time,
                                                     const PartsPlace& place);

}  // namespace stage
