// Layers to one picture.
#pragma once

#include "stage-engine/render/cull.h"
#include "stage-engine/render/state.h"

namespace stage {

struct LayerCanvas {
    uint32_t width = 0, height = 0;
    Rgba background{0, 0, 0, 0};
    uint32_t depth = 0;  // in how many other canvases this one lies
};

// Draws the list, bottom first. The cache is that of this list.
Result<Picture, EngineError> render_layer_group(FrameRenderer& renderer, const LayerCanvas& canvas,
                                                std::vector<SceneLayer> layers, LayerCache& cache);

// One picture on a canvas of its own.
Result<Picture, EngineError> place_texture_on_canvas(FrameRenderer& renderer, FrameSize size,
                                                     const DrawnLayer& drawn, const Affine& transform,
                                                     Rgba background = {0, 0, 0, 0});

// ---- Single layers

// What a layer shows, before its transform. `below`: the picture behind it, for layers that change it.
Result<DrawnLayer, EngineError> draw_layer(FrameRenderer& renderer, const LayerCanvas& canvas,
                                           const SceneLayer& layer, const Picture& below, LayerSlot& slot);
// The same without what the layer does to its own picture.
Result<DrawnLayer, EngineError> draw_content(FrameRenderer& renderer, const LayerContent& content,
                                             uint32_t depth, LayerSlot& slot);

// Changes with each frame though its record stays the same.
bool layer_varies_in_time(const LayerContent& content);

}  // namespace stage
