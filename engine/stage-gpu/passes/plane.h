// Draws a layer as a flat rectangle in space, seen through a camera.
#pragma once

#include <array>

#include "stage-gpu/canvas/compositor.h"

namespace stage {

using PerspectiveMatrix = std::array<std::array<double, 3>, 3>;
Result<PerspectiveMatrix, GpuResourceError> invert_perspective(const PerspectiveMatrix& m);

struct PlanePoint {
    double u = 0, v = 0;  // on the layer, in its pixels
    double x = 0, y = 0;  // on the canvas
    double depth = 0;
    bool operator==(const PlanePoint&) const = default;
};

struct PlaneProjection {
    std::vector<PlanePoint> points;  // the visible part, which is convex; empty if nothing is visible
    PerspectiveMatrix matrix{};      // from (u, v, 1) to (x, y, 1) times the depth
};

// Draws on a transparent canvas, with exact edges.
Result<Picture, GpuResourceError> render_projected_plane(const Compositor& compositor, uint32_t width,
                                                         uint32_t height, const PlaneProjection& projection,
                                                         const Picture& layer, bool final_quality);

}  // namespace stage
