// The picture behind a layer, seen from the layer.
#pragma once

#include "stage-fx/runtime.h"

namespace stage {

// What the canvas shows within a rectangle on the layer's grid. Beyond the canvas, its edge is repeated.
Result<EffectTexture, EffectError> capture_backdrop(EffectRuntime& runtime, const Picture& canvas,
                                                    const PixelRect& region, const Affine& layer_to_canvas);

}  // namespace stage
