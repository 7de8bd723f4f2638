// Everything that a renderer keeps from frame to frame, so that only what has changed is drawn again.
#pragma once

#include <unordered_map>

#include "stage-3d/renderer.h"
#include "stage-engine/render/kept.h"
#include "stage-engine/render/renderer.h"
#include "stage-fx/runtime.h"
#include "stage-gpu/readback.h"
#include "stage-paint/painter.h"

namespace stage {

struct LayerCache;

// A layer as it was last drawn.
struct LayerSlot {
    SceneLayer layer{};   // keeps its content alive, so that no other can get the same address
    PixelRect canvas{};   // the canvas that it was drawn on
    uint64_t moment = 0;  // when it was drawn, if it moves by itself
    KeptPtr drawn{};
    std::unique_ptr<LayerCache> inner{};  // for the layers that it consists of
};

// For one list of layers.
struct LayerCache {
    PixelRect canvas{};
    std::vector<LayerSlot> slots{};  // for the visible layers
    uint64_t moment = 0;
    KeptPtr all{};  // all of them as a single picture
    // The lowest layers, as a single picture, if they haven't changed for a while.
    KeptPtr still{};
    size_t still_count = 0;
    size_t unchanged = 0;  // how many were the same as last time
};

// What is known about a content while a frame is being drawn. Several layers may show the same content.
struct ContentNotes {
    ContentPtr content{};  // kept alive, so that no other can get the same address
    std::optional<bool> varies{};
    std::vector<LayerSlot> shown{};  // without `inner`
};

struct FrameRenderer {
    SharedGpu gpu;
    Compositor compositor;
    VectorPainter painter;
    std::shared_ptr<EffectRuntime> effects;  // created for the first effect
    std::shared_ptr<CloudRenderer> clouds;   // created for the first cloud

    FrameSpec frame;  // the frame being drawn
    std::unordered_map<const LayerContent*, ContentNotes> notes;
    size_t waiting_bytes = 0;  // of pictures that haven't been drawn onto a canvas yet
    LayerCache layers;
    KeptDrawings kept;
    bool ages_memory = true;               // false if the caller draws many small pictures for one frame
    std::optional<WGPUFuture> submitted;   // the last frame's work
    std::vector<PixelReadback> readbacks;  // not used by any frame
    GpuHandle<WGPUComputePipeline> depth_order{};  // see depth.h
    // The last frame, which is returned again while nothing changes.
    Picture drawn, finished, encoded;  // before its optics, with them, and as returned
};

// Create what doesn't exist yet.
Result<EffectRuntime*, EngineError> effect_runtime(FrameRenderer& renderer);
Result<CloudRenderer*, EngineError> cloud_renderer(FrameRenderer& renderer);

}  // namespace stage
