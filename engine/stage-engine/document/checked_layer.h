// A layer that has been checked on its own, for both checks of the engine.
#pragma once

#include "stage-engine/document/checked.h"

namespace stage {

// The parts of a CheckedLayer that could be made, and the reasons for those that couldn't.
struct LayerDraft {
    CheckedLayerPtr checked;
    std::optional<EngineError> time_fault = {}, part_fault = {}, channel_fault = {};
    bool is_known = false;  // an earlier version had the same layer without errors
};
LayerDraft check_single_layer(const LayerPtr& layer, const PartKindRegistry& registry);

}  // namespace stage
