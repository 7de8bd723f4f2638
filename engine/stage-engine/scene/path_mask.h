// A mask of a layer, ready to be drawn.
#pragma once

#include <optional>
#include <vector>

#include "curve/path.h"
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

}  // namespace stage
