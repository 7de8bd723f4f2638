// Computes where a flat layer in space appears on the canvas.
#pragma once

#include "base/result.h"
#include "stage-engine/scene/node.h"

namespace stage {

struct EngineError;

// `layer` is the part of the layer's plane that has pixels. If the result has no points, nothing is visible.
Result<PlaneProjection, EngineError> project_layer_plane(const std::optional<CameraSpec>& camera,
                                                         FrameSize canvas, const PixelRect& layer,
                                                         const Transform3DValues& placement);

struct DrawnPlane {
    PlaneProjection projection;  // onto a picture of the area's size
    PixelRect area;              // on the canvas, in texels; empty: nothing to draw
    double texel = 1;            // how many of the canvas's pixels each covers on each side
};
// For a picture that covers these pixels of the layer, which is either its content or the result of effects.
// The projection's u and v are relative to the picture's corner. If the plane has a fixed projection, the
// layer's transform `to_canvas` is already applied to it; for others it still has to be.
Result<DrawnPlane, EngineError> project_picture(const LayerPlane& plane, const PixelRect& picture,
                                                const Affine& to_canvas, const PixelRect& canvas);

// The part of a layer of this size that the canvas shows, or nothing if that can't be told.
std::optional<PixelRect> seen_part_of_plane(const LayerPlane& plane, FrameSize layer, const Affine& to_canvas,
                                            const PixelRect& canvas);

}  // namespace stage
