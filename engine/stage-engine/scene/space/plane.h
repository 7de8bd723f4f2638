// Where a flat layer that stands in space shows on the canvas.
#pragma once

#include "base/result.h"
#include "stage-engine/scene/node.h"

namespace stage {

struct EngineError;

// `layer`: the part of the layer's plane that has pixels. No points: nothing of it can be seen.
Result<PlaneProjection, EngineError> project_layer_plane(const std::optional<CameraSpec>& camera,
                                                         FrameSize canvas, const PixelRect& layer,
                                                         const Transform3DValues& placement);

struct DrawnPlane {
    PlaneProjection projection;  // onto a picture of the area's size
    PixelRect area;              // of the canvas; empty: nothing to draw
};
// For a picture that covers these pixels of the layer: its content, or what effects have made of it. The
// projection's u and v count from the picture's corner. A plane with a projection of its own is carried onto
// the canvas by the layer's transform, `to_canvas`; others are still to be carried there.
Result<DrawnPlane, EngineError> project_picture(const LayerPlane& plane, const PixelRect& picture,
                                                const Affine& to_canvas, const PixelRect& canvas);

}  // namespace stage
