// A layer drawn as a flat rectangle in space, seen through a camera.
#pragma once

#include <array>

#include "stage-gpu/picture.h"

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
    std::vector<PlanePoint> points;  // the visible part, convex; none when nothing is visible
    PerspectiveMatrix matrix{};      // (u, v, 1) to (x, y, 1) times the depth
};

// On a transparent canvas, with exact edges. `gamma`: the working space is sRGB-encoded.
Result<Picture, GpuResourceError> render_projected_plane(StageGpu& gpu, uint32_t width, uint32_t height,
                                                         const PlaneProjection& projection,
                                                         const Picture& layer, bool gamma,
                                                         bool final_quality);

}  // namespace stage
