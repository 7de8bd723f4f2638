// Vectors drawn straight onto a canvas.
#pragma once

#include "stage-engine/render/layers.h"

namespace stage {

struct Composition;

// A draw list at a content's own size, or only the `wanted` part of it.
Result<DrawnLayer, EngineError> paint_vectors(FrameRenderer& renderer, uint32_t width, uint32_t height,
                                              const DrawList& items,
                                              const std::optional<PixelRect>& wanted = {});
// The same through a layer's transform, on a canvas.
Result<DrawnLayer, EngineError> render_vector_layer(FrameRenderer& renderer, const LayerCanvas& canvas,
                                                    const Affine& transform, const DrawList& items);

// The items carried through a transform: also their blurs, as long as it stretches evenly.
Result<DrawList, GpuResourceError> transform_draw_list(const DrawList& items, const Affine& transform);

// Renders the artboards that shape parts show, then gives what the parts draw.
Result<DrawList, EngineError> evaluate_vector_content(FrameRenderer& renderer, const Composition& composition,
                                                      uint32_t depth);

}  // namespace stage
