// The path masks of a layer, read from its parts.
#pragma once

#include "curve/path.h"
#include "stage-engine/error.h"
#include "stage-engine/scene/node.h"
#include "stage-shape/mask_feather.h"

namespace stage {

struct PathMask {
    Path path;  // in pixels of the layer's content, as all lengths
    FillRule rule = FillRule::NonZero;
    std::vector<FeatherPoint> points = {};
    double feather_x = 0, feather_y = 0, expansion = 0;
    float opacity = 1;
    // How it combines with the masks before it: a place in the choices of `mode`. None: it cuts nothing.
    std::optional<uint8_t> mode = {};
    bool inverted = false;
};

// Without the disabled parts. The first that can't be used is the error.
Result<std::vector<PathMask>, EngineError> read_mask_part(const MaskSet& masks);

}  // namespace stage
