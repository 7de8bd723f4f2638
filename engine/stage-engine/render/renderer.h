// Draws scenes and returns their pixels.
#pragma once

#include "stage-engine/error.h"
#include "stage-engine/scene/scene.h"

namespace stage {

struct PreparedDocument;

// Everything that is kept from frame to frame for one GPU device: see state.h. Only used by the thread that
// draws. If the device is lost, create a new one.
struct FrameRenderer;
std::shared_ptr<FrameRenderer> create_frame_renderer(SharedGpu gpu);

struct RenderedFrame {
    PixelBytes pixels;  // RGBA with 8 bits each, sRGB with straight alpha, rows without padding
    uint32_t width = 0, height = 0;
    int64_t frame = 0;
    bool transparent = false;

    size_t bytes() const { return size_t(width) * height * 4; }
};

// Draws the layers with motion blur and optics, in the working format.
Result<Picture, EngineError> render_scene_frame(FrameRenderer& renderer, const Scene& scene);
Result<RenderedFrame, EngineError> render_and_read_frame(FrameRenderer& renderer, const Scene& scene);

// The same in two steps, so that the next frame can be drawn while the GPU delivers this one.
struct PendingFrame {
    RenderedFrame frame;
    Picture encoded;
    std::shared_ptr<struct FrameRead> read;  // null: the pixels are ready, or any thread can draw them
};
Result<PendingFrame, EngineError> start_frame(FrameRenderer& renderer, const Scene& scene);
Result<RenderedFrame, EngineError> finish_frame(FrameRenderer& renderer, PendingFrame pending);

// Everything that a document shows at a frame, including all moments needed for motion blur.
Result<Scene, EngineError> plan_frame_scene(PreparedDocument& document, int64_t frame, bool final_quality);
Result<RenderedFrame, EngineError> render_frame_pixels(FrameRenderer& renderer, PreparedDocument& document,
                                                       int64_t frame, bool final_quality);

}  // namespace stage
