// Draws vectors directly onto a canvas.
#pragma once

#include "stage-engine/render/layers.h"

namespace stage {

struct Composition;

// Draws a list at the content's own size, or only the `wanted` part of it.
Result<DrawnLayer, EngineError> paint_vectors(FrameRenderer& renderer, uint32_t width, uint32_t height,
                                              const DrawList& items,
                                              const std::optional<PixelRect>& wanted = {});
// The same, but on a canvas, with the layer's transform.
Result<DrawnLayer, EngineError> render_vector_layer(FrameRenderer& renderer, const LayerCanvas& canvas,
                                                    const Affine& transform, const DrawList& items);

// Applies a transform to all items. Blurs are transformed too if it stretches evenly.
Result<DrawList, GpuResourceError> transform_draw_list(const DrawList& items, const Affine& transform);

// Renders the artboards shown by shape parts, and then returns what the parts draw.
Result<DrawList, EngineError> evaluate_vector_content(FrameRenderer& renderer, const Composition& composition,
                                                      uint32_t depth);

}  // namespace stage
