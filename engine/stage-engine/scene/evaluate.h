// Evaluates a layer at one moment, with everything that is done to its picture.
#pragma once

#include "stage-engine/scene/content.h"

namespace stage {

// The layers of an artboard, or of a group that has its own picture, from bottom to top.
Result<std::vector<SceneLayer>, EngineError> build_artboard_layers(PreparedDocument& document,
                                                                   const ArtboardContext& context,
                                                                   uint32_t depth);
// The same as content for a layer. If several layers show the same at the same time, it is built only once.
// For `kept`, see keep_content.
Result<ContentPtr, EngineError> build_artboard_content(PreparedDocument& document,
                                                       const ArtboardContext& context, uint32_t depth,
                                                       std::array<ContentPtr, 2>& kept);
Result<std::vector<SceneLayer>, EngineError> build_layer_group(const LayerScope& scope,
                                                               const CheckedLayer* group);

// `surface` is the group whose picture contains the layer, or null. Returns nothing if the layer doesn't
// show.
Result<std::optional<SceneLayer>, EngineError> evaluate_layer(const LayerScope& scope,
                                                              const LayerEntry& entry,
                                                              const CheckedLayer* surface);

// The picture of a layer that another layer's effect reads. Returns nothing if the layer doesn't exist at
// that time.
Result<std::optional<SceneLayer>, EngineError> evaluate_effect_input(const LayerScope& scope,
                                                                     std::string_view layer);

// A layer that draws nothing.
SceneLayer make_empty_layer_node(BlendMode blend = BlendMode::Normal);

}  // namespace stage
