// Flat layers in space that cut through each other: ordered anew for each pixel.
#pragma once

#include "stage-engine/render/renderer.h"

namespace stage {

struct DepthPlane {
    SceneLayer layer;           // draws the plane as it is seen
    float a = 0, b = 0, c = 0;  // its depth at a pixel's centre: a·x + b·y + c; higher ones lie in front
};
// At most 32 planes. Of equal depths the later one lies in front.
Result<Picture, EngineError> compose_planes_by_depth(FrameRenderer& renderer, const FrameSpec& frame,
                                                     std::span<const DepthPlane> planes);

}  // namespace stage
