// Applies everything that a layer does to its own picture, step by step.
#pragma once

#include "stage-engine/render/layers.h"
#include "stage-engine/render/regions.h"

namespace stage {

// Applies masks, effects, the position in space and mattes, in this order. For an adjustment layer, the
// result is the whole canvas. `below` is the picture behind the layer, if needed. For `seen`, see regions.h.
Result<DrawnLayer, EngineError> run_layer_stages(FrameRenderer& renderer, const LayerCanvas& canvas,
                                                 const SceneLayer& layer, const Picture& below,
                                                 const std::optional<PixelRect>& seen, LayerCache& inner);

// Draws directly onto the canvas through the layer's transform, so that enlarged vectors stay sharp.
Result<DrawnLayer, EngineError> rasterise_continuously(FrameRenderer& renderer, const LayerCanvas& canvas,
                                                       const LayerContent& content, const Affine& transform,
                                                       LayerCache& inner);

// The masks are in the content's pixels. `drawn` is the content, or a part of it.
Result<Picture, EngineError> apply_layer_masks(FrameRenderer& renderer, const DrawnLayer& drawn,
                                               const MaskSet& masks);

// Applies the layer's effects to its picture, or those of an adjustment layer to the canvas below it.
Result<DrawnLayer, EngineError> run_effect_stages(FrameRenderer& renderer, const LayerCanvas& canvas,
                                                  const SceneLayer& layer, const DrawnLayer& drawn,
                                                  const Picture& below, const EffectRegions& regions);

}  // namespace stage
