// What a renderer keeps from frame to frame, so that only what changed is drawn again.
#pragma once

#include "stage-3d/renderer.h"
#include "stage-engine/render/renderer.h"
#include "stage-fx/runtime.h"
#include "stage-gpu/readback.h"
#include "stage-gpu/shutter.h"
#include "stage-paint/painter.h"

namespace stage {

struct DrawnLayer {
    Picture picture{};  // none: there is nothing to see
    // Where its upper left corner lies: in the content, or on the canvas with all transforms done.
    int32_t x = 0, y = 0;
    bool on_canvas = false;
    // The part of the layer's grid that its effects were drawn for; none: all of it. See regions.h.
    std::optional<PixelRect> region = {};
};

struct LayerCache;

// A layer as it was drawn.
struct LayerSlot {
    SceneLayer layer{};   // holds its content: no other one can get the same address
    uint64_t moment = 0;  // when it was drawn, for what moves by itself
    DrawnLayer drawn{};
    std::unique_ptr<LayerCache> inner{};  // of the layers that it consists of
};

// Of one list of layers.
struct LayerCache {
    FrameSize size{};
    std::vector<LayerSlot> slots{};  // of the visible layers
    uint64_t moment = 0;
    Picture canvas{};  // all of them
    // The lowest layers that haven't changed for a while, as one picture.
    Picture still{};
    size_t still_count = 0;
    size_t unchanged = 0;  // how many were like the last time
};

struct FrameRenderer {
    SharedGpu gpu;
    Compositor compositor;
    VectorPainter painter;
    std::shared_ptr<EffectRuntime> effects;  // from the first effect on
    std::shared_ptr<CloudRenderer> clouds;   // from the first cloud on

    FrameSpec frame;  // that is being drawn
    LayerCache layers;
    std::optional<ShutterAccumulator> shutter;
    std::optional<WGPUFuture> submitted;           // the work of the last frame
    std::vector<PixelReadback> readbacks;          // that no frame uses
    GpuHandle<WGPUComputePipeline> depth_order{};  // see depth.h
    // The last frame: while nothing changes it is handed out again.
    Picture finished, encoded;
};

// Make what is missing.
Result<EffectRuntime*, EngineError> effect_runtime(FrameRenderer& renderer);
Result<CloudRenderer*, EngineError> cloud_renderer(FrameRenderer& renderer);

}  // namespace stage
