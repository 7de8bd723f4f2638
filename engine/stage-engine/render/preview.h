// Functions for the live viewer, while somebody is dragging a control.
#pragma once

#include "stage-engine/prepared.h"
#include "stage-engine/scene/effects/effect_nodes.h"
#include "stage-engine/scene/scene.h"

namespace stage {

struct PreviewOverride {
    std::string layer, prop;
    PropValue value;
};
// Builds the scene of a frame with different transforms for some layers, without an edit. Returns nothing if
// that can't be shown exactly, in which case a real edit is needed.
std::optional<Scene> build_overridden_scene(PreparedDocument& document, int64_t frame,
                                            std::span<const PreviewOverride> overrides, double scale);

// The second of its medium that a layer shows. Returns nothing if it has no medium or sets no time
// properties.
Result<std::optional<double>, EngineError> viewer_layer_source_time(const DocLayer& layer, double time);

// An effect from the catalogue, for a layer that isn't part of a document. For `grid`, see EffectParams.
Result<std::shared_ptr<const EffectNode>, EngineError> build_effect_part_node(
    std::string_view kind, PropMap props, const std::optional<Affine>& grid = {});

}  // namespace stage
