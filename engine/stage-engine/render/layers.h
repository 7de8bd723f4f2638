// Layers to one picture.
#pragma once

#include "stage-engine/render/cull.h"
#include "stage-engine/render/state.h"

namespace stage {

// A canvas, or the part of it that is needed: all places count on the whole one.
struct LayerCanvas {
    PixelRect area{};
    Rgba background{0, 0, 0, 0};
    uint32_t depth = 0;  // in how many other canvases this one lies
};
inline PixelRect whole_area(FrameSize size) {
    return {0, 0, size.width, size.height};
}

// Draws the list, bottom first, as a picture of the canvas's area. The cache is that of this list.
Result<Picture, EngineError> render_layer_group(FrameRenderer& renderer, const LayerCanvas& canvas,
                                                std::vector<SceneLayer> layers, LayerCache& cache);

// One picture on a canvas of its own.
Result<Picture, EngineError> place_texture_on_canvas(FrameRenderer& renderer, const LayerCanvas& canvas,
                                                     const DrawnLayer& drawn, const Affine& transform);

// ---- Single layers

// What a layer shows, before its transform. `below`: the picture behind it, for layers that change it.
Result<DrawnLayer, EngineError> draw_layer(FrameRenderer& renderer, const LayerCanvas& canvas,
                                           const SceneLayer& layer, const Picture& below, LayerSlot& slot);

// Changes with each frame though its record stays the same.
bool layer_varies_in_time(FrameRenderer& renderer, const ContentPtr& content);

}  // namespace stage
