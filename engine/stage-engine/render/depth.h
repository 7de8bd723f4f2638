// Draws flat layers in space that intersect each other. Their order is decided for each pixel.
#pragma once

#include "stage-engine/render/renderer.h"

namespace stage {

struct DepthPlane {
    SceneLayer layer;           // draws the plane as the camera sees it
    float a = 0, b = 0, c = 0;  // the depth at a pixel's centre is a·x + b·y + c; higher values are in front
};
// Accepts up to 32 planes. At equal depths, the later one is in front.
Result<Picture, EngineError> compose_planes_by_depth(FrameRenderer& renderer, const FrameSpec& frame,
                                                     std::span<const DepthPlane> planes);

}  // namespace stage
