// One layer at one time, with everything that is done to its picture.
#pragma once

#include "stage-engine/scene/content.h"

namespace stage {

// The layers of an artboard, or of a group that has a picture of its own; bottom first.
Result<std::vector<SceneLayer>, EngineError> build_artboard_layers(PreparedDocument& document,
                                                                   const ArtboardContext& context,
                                                                   uint32_t depth);
// The same as the picture of a layer. What several layers show at one time is built once. `kept`: see
// keep_content.
Result<ContentPtr, EngineError> build_artboard_content(PreparedDocument& document,
                                                       const ArtboardContext& context, uint32_t depth,
                                                       std::array<ContentPtr, 2>& kept);
Result<std::vector<SceneLayer>, EngineError> build_layer_group(const LayerScope& scope,
                                                               const CheckedLayer* group);

// `surface`: the group in whose picture the layer stands, or null. None when the layer doesn't show.
Result<std::optional<SceneLayer>, EngineError> evaluate_layer(const LayerScope& scope,
                                                              const LayerEntry& entry,
                                                              const CheckedLayer* surface);

// The picture of a layer that an effect of another one reads. None when it doesn't exist at that time.
Result<std::optional<SceneLayer>, EngineError> evaluate_effect_input(const LayerScope& scope,
                                                                     std::string_view layer);

// A layer that draws nothing.
SceneLayer make_empty_layer_node(BlendMode blend = BlendMode::Normal);

}  // namespace stage
