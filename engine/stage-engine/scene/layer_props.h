// A layer's properties at one moment, and its position in its parent.
#pragma once

#include "stage-engine/document/props.h"
#include "stage-engine/prepared.h"

namespace stage {

// Values from a live preview are only used for properties without keys.
Result<EvaluatedLayerProps, EngineError> evaluate_layer_props(const PreparedDocument& document,
                                                              const CheckedLayer& layer, double time);

struct LayerTransform {
    Affine transform;  // from the layer's own space to its parent's
    float opacity = 1;

    bool operator==(const LayerTransform&) const = default;
    bool invisible() const { return opacity == 0 || transform.determinant() == 0; }
};
Result<LayerTransform, EngineError> compute_layer_transform(const EvaluatedLayerProps& props);

}  // namespace stage
