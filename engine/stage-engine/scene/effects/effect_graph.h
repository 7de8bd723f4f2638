// Turns the list of a layer's effects into a graph: parts name their results, and refer to those of others.
#pragma once

#include "stage-engine/scene/content.h"
#include "stage-engine/scene/effects/effect_nodes.h"

namespace stage {

// The parts that contribute to the layer's result, in their order.
std::vector<const PartNode*> prune_effect_graph(std::span<const PartNode> parts);

using EffectNodes = std::vector<std::shared_ptr<const EffectNode>>;
// `canvas` is the size of the layer's picture. If an effect hasn't changed, its old node is returned.
Result<EffectNodes, EngineError> build_effect_nodes(const LayerScope& scope, const CheckedLayer& layer,
                                                    std::span<const PartNode> parts, FrameSize canvas);

}  // namespace stage
