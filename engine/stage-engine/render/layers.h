// Draws layers as a single picture.
#pragma once

#include "stage-engine/render/cull.h"
#include "stage-engine/render/state.h"

namespace stage {

// A canvas, or the part of it that is needed. All coordinates are relative to the whole canvas.
struct LayerCanvas {
    PixelRect area{};
    Rgba background{0, 0, 0, 0};
    uint32_t depth = 0;  // how many other canvases are around it
};
inline PixelRect whole_area(FrameSize size) {
    return {0, 0, size.width, size.height};
}

// Draws the list from bottom to top, and returns a picture of the canvas's area. The cache must belong to
// this list.
Result<Picture, EngineError> render_layer_group(FrameRenderer& renderer, const LayerCanvas& canvas,
                                                std::vector<SceneLayer> layers, LayerCache& cache);

// Draws a single picture on a canvas of its own.
Result<Picture, EngineError> place_texture_on_canvas(FrameRenderer& renderer, const LayerCanvas& canvas,
                                                     const DrawnLayer& drawn, const Affine& transform);

// ---- Single layers

// Draws what a layer shows, before its transform is applied. `below` is the picture behind it, for layers
// that change it.
Result<DrawnLayer, EngineError> draw_layer(FrameRenderer& renderer, const LayerCanvas& canvas,
                                           const SceneLayer& layer, const Picture& below, LayerSlot& slot);

// True for contents that change from frame to frame even though their description stays the same.
bool layer_varies_in_time(FrameRenderer& renderer, const ContentPtr& content);

}  // namespace stage
