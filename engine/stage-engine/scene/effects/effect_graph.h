// The list of a layer's effects as a graph: parts name their results and say whose they take.
#pragma once

#include "stage-engine/scene/content.h"
#include "stage-engine/scene/effects/effect_nodes.h"

namespace stage {

// The parts that the layer's result comes from, in their order.
std::vector<const PartNode*> prune_effect_graph(std::span<const PartNode> parts);

using EffectNodes = std::vector<std::shared_ptr<const EffectNode>>;
// `canvas`: the size of the layer's picture. An effect that is as it was gives the same node.
Result<EffectNodes, EngineError> build_effect_nodes(const LayerScope& scope, const CheckedLayer& layer,
                                                    std::span<const PartNode> parts, FrameSize canvas);

}  // namespace stage
