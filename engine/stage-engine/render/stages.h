// What a layer does to its own picture, step by step.
#pragma once

#include "stage-engine/render/layers.h"
#include "stage-engine/render/regions.h"

namespace stage {

// Masks, effects, the place in space and mattes, in this order. Of an adjustment layer the result is the
// whole canvas. `below`: what lies behind the layer, when it reads that. `seen`: see regions.h.
Result<DrawnLayer, EngineError> run_layer_stages(FrameRenderer& renderer, const LayerCanvas& canvas,
                                                 const SceneLayer& layer, const Picture& below,
                                                 const std::optional<PixelRect>& seen, LayerCache& inner);

// Straight onto the canvas through the layer's transform, so that enlarged vectors stay sharp.
Result<DrawnLayer, EngineError> rasterise_continuously(FrameRenderer& renderer, const LayerCanvas& canvas,
                                                       const LayerContent& content, const Affine& transform,
                                                       LayerCache& inner);

// `picture` lies in the content's pixels, which the masks are drawn in too.
Result<Picture, EngineError> apply_layer_masks(FrameRenderer& renderer, const Picture& picture,
                                               const MaskSet& masks);

// The layer's effects on its picture, or those of an adjustment layer on the canvas below it.
Result<DrawnLayer, EngineError> run_effect_stages(FrameRenderer& renderer, const LayerCanvas& canvas,
                                                  const SceneLayer& layer, const DrawnLayer& drawn,
                                                  const Picture& below, const EffectRegions& regions);

}  // namespace stage
