// A layer's mask, ready to be drawn.
#pragma once

#include <optional>
#include <vector>

#include "curve/path.h"
#include "stage-shape/mask_feather.h"

namespace stage {

struct PathMask {
    Path path;  // in pixels of the layer's content, like all lengths
    FillRule rule = FillRule::NonZero;
    std::vector<FeatherPoint> points = {};
    double feather_x = 0, feather_y = 0, expansion = 0;
    float opacity = 1;
    // How it is combined with the masks before it: an index into the choices of `mode`. If missing, it cuts
    // nothing.
    std::optional<uint8_t> mode = {};
    bool inverted = false;
};

}  // namespace stage
