// What a renderer keeps from frame to frame, so that only what changed is drawn again.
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

// A layer as it was drawn.
struct LayerSlot {
    SceneLayer layer{};   // holds its content: no other one can get the same address
    PixelRect canvas{};   // on which it was drawn
    uint64_t moment = 0;  // when it was drawn, for what moves by itself
    KeptPtr drawn{};
    std::unique_ptr<LayerCache> inner{};  // of the layers that it consists of
};

// Of one list of layers.
struct LayerCache {
    PixelRect canvas{};
    std::vector<LayerSlot> slots{};  // of the visible layers
    uint64_t moment = 0;
    KeptPtr all{};  // of them as one picture
    // The lowest layers that haven't changed for a while, as one picture.
    KeptPtr still{};
    size_t still_count = 0;
    size_t unchanged = 0;  // how many were like the last time
};

// What is known of a content while a frame is drawn. Several layers can show the same one.
struct ContentNotes {
    ContentPtr content{};  // no other one can get the same address
    std::optional<bool> varies{};
    std::vector<LayerSlot> shown{};  // without `inner`
};

struct FrameRenderer {
    SharedGpu gpu;
    Compositor compositor;
    VectorPainter painter;
    std::shared_ptr<EffectRuntime> effects;  // from the first effect on
    std::shared_ptr<CloudRenderer> clouds;   // from the first cloud on

    FrameSpec frame;  // that is being drawn
    std::unordered_map<const LayerContent*, ContentNotes> notes;
    size_t waiting_bytes = 0;  // of pictures that no canvas has yet
    LayerCache layers;
    KeptDrawings kept;
    bool ages_memory = true;               // false: whoever draws many small pictures for one frame does
    std::optional<WGPUFuture> submitted;   // the work of the last frame
    std::vector<PixelReadback> readbacks;  // that no frame uses
    GpuHandle<WGPUComputePipeline> depth_order{};  // see depth.h
    // The last frame: while nothing changes it is handed out again.
    Picture drawn, finished, encoded;  // before its optics, with them, and as it was handed out
};

// Make what is missing.
Result<EffectRuntime*, EngineError> effect_runtime(FrameRenderer& renderer);
Result<CloudRenderer*, EngineError> cloud_renderer(FrameRenderer& renderer);

}  // namespace stage
