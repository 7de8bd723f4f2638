// Layers that no time changes are evaluated once.
#pragma once

#include "stage-engine/scene/content.h"
#include "stage-engine/scene/select.h"

namespace stage {

// Null: it must be evaluated.
const StillLayer* find_still_layer(const LayerScope& scope, const LayerEntry& entry);
// Remembers the result if it holds for all times.
void keep_still_layer(const LayerScope& scope, const LayerEntry& entry,
                      const std::optional<SceneLayer>& node);

}  // namespace stage
