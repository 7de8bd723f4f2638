// What the live viewer asks for while somebody drags a control.
#pragma once

#include "stage-engine/prepared.h"
#include "stage-engine/scene/effects/effect_nodes.h"
#include "stage-engine/scene/scene.h"

namespace stage {

struct PreviewOverride {
    std::string layer, prop;
    PropValue value;
};
// The frame with other transforms of some layers, without an edit. Nothing where that can't be shown exactly:
// then the edit has to be made.
std::optional<Scene> check_preview_prop_overrides(PreparedDocument& document, int64_t frame,
                                                  std::span<const PreviewOverride> overrides, double scale);

// Which second of its medium a layer shows; none for layers that have no medium or set no time.
Result<std::optional<double>, EngineError> viewer_layer_source_time(const DocLayer& layer, double time);

// An effect of the catalogue for a layer that is built by hand. `grid`: see EffectParams.
Result<std::shared_ptr<const EffectNode>, EngineError> build_effect_part_node(
    std::string_view kind, PropMap props, const std::optional<Affine>& grid = {});

}  // namespace stage
