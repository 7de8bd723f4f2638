// A layer checked by itself, for both checks of the engine.
#pragma once

#include "stage-engine/document/checked.h"

namespace stage {

// The parts of a CheckedLayer that could be made, and why the others couldn't.
struct LayerDraft {
    CheckedLayerPtr checked;
    std::optional<EngineError> time_fault = {}, part_fault = {}, channel_fault = {};
    bool is_known = false;  // an earlier version had the same layer, without a fault
};
LayerDraft check_single_layer(const LayerPtr& layer, const PartKindRegistry& registry);

}  // namespace stage
