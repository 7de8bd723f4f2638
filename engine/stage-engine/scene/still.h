// Layers that don't change over time are evaluated only once.
#pragma once

#include "stage-engine/scene/content.h"
#include "stage-engine/scene/select.h"

namespace stage {

// Returns null if the layer has to be evaluated.
const StillLayer* find_still_layer(const LayerScope& scope, const LayerEntry& entry);
// Remembers the result if it is valid at all times.
void keep_still_layer(const LayerScope& scope, const LayerEntry& entry,
                      const std::optional<SceneLayer>& node);

}  // namespace stage
