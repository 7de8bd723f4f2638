/*
 * Draws a scene into a picture and, if asked, reads its pixels. draw_scene composites the layers
 * for each shutter sample, averages the samples and applies the optics; draw_and_encode encodes
 * the result and starts a read where the picture offers neither rows nor pixels, and finish_frame
 * completes it. The FrameRenderer keeps drawings, the finished picture and its encoded form from
 * frame to frame, so what stays the same is not encoded again, and begin_frame drops whatever the
 * new frame's settings make useless. Drawing and reading run inside catch_shortage, which turns a
 * lack of memory into an error.
 */
#include <algorithm>

#include "stage-engine/render/layers.h"
#include "stage-engine/scene/build.h"
#include "stage-engine/scene/compare.h"
#include "stage-engine/scene/stages.h"
#include "stage-gpu/passes/encode.h"
#include "stage-gpu/passes/optics.h"
#include "stage-gpu/passes/shutter.h"
#include "stage-gpu/pool.h"
#include "stage-gpu/wait.h"

namespace stage {
namespace {

// Drawings can only be reused with the same working space and quality.
void begin_frame(FrameRenderer& renderer, const FrameSpec& frame) {
    // A reference to what the end of this function overwrites, so all comparisons have to come
    // before that.
    const FrameSpec& before = renderer.frame;
    if (before.gamma != frame.gamma || before.final_quality != frame.final_quality ||
        before.transparent != frame.transparent || before.background != frame.background ||
        before.scale != frame.scale) {
        renderer.layers = {};
        renderer.finished = {};
    }
    // The layers lie below the optics and stay usable. Dither and seed change the encoded bytes
    // but not the finished picture, which is all that draw_and_encode compares.
    if (before.optics != frame.optics) renderer.finished = {};  // it may be encoded differently
    renderer.frame = frame;
    renderer.notes.clear();
    renderer.compositor.gamma = frame.gamma;
}

// Whether the layer may leave holes in what lies below it, the background included. Adjustment
// layers count whatever their blend mode is.
bool cuts_background(const SceneLayer& layer) {
    switch (layer.blend) {
        case BlendMode::StencilAlpha:
        case BlendMode::StencilLuma:
        case BlendMode::SilhouetteAlpha:
        case BlendMode::SilhouetteLuma:
            return true;
        default:
            return stages_of(*layer.content).adjustment;
    }
}

Result<Picture, EngineError> composite_sample_layers(FrameRenderer& renderer,
                                                     const std::vector<SceneLayer>& layers) {
    const FrameSpec& frame = renderer.frame;
    renderer.kept.begin_pass();
    LayerCanvas canvas{.area = whole_area({frame.width, frame.height})};
    if (!frame.transparent) canvas.background = frame.background;
    const Picture drawn = TRY(render_layer_group(renderer, canvas, layers, renderer.layers));
    // A transparent frame is meant to keep its holes, and without a cutting layer the background
    // that the canvas began with is still whole.
    if (frame.transparent || std::ranges::none_of(layers, cuts_background)) return drawn;
    // The background shows through holes that layers have cut.
    return place_texture_on_canvas(renderer, canvas, {drawn}, {});
}

// There must be at least one sample. If all are the same picture, it is returned itself instead of
// an average, so that same_as can recognise it in the next frame.
Result<Picture, EngineError> average_samples(FrameRenderer& renderer, std::span<const Picture> samples) {
    const auto same = [&](const Picture& sample) { return sample.same_as(samples.front()); };
    if (std::ranges::all_of(samples, same)) return samples.front();
    return TRY(average_pictures(renderer.compositor, samples));
}

// The device keeps everything that it was given until somebody waits for it, which never happens if nothing
// is read back. So this waits for the frame before the last one.
void finish_frame_before(FrameRenderer& renderer) {
    StageGpu& gpu = *renderer.gpu;
    WGPUCallbackInfo<WGPUWorkDoneCallback> info;
    // Nothing to do here: the future that the call returns is what gets waited for.
    info.callback = [](WGPURequestStatus, WGPUStringView, void*, void*) {};
    // Stores this frame's future and takes out the one before it, so the device may stay one frame
    // behind. The first frame finds nothing to wait for.
    const auto before = std::exchange(renderer.submitted, wgpuQueueOnSubmittedWorkDone(gpu.queue, info));
    if (before) gpu_wait(gpu.instance, *before, gpu.patience);
}

}  // namespace

std::shared_ptr<FrameRenderer> create_frame_renderer(SharedGpu gpu) {
    auto renderer = std::make_shared<FrameRenderer>();
    renderer->compositor = create_compositor(*gpu);
    renderer->gpu = std::move(gpu);
    return renderer;
}

// Created when first needed. If that fails nothing is stored, so the next call tries again. The
// renderer owns the result.
Result<EffectRuntime*, EngineError> effect_runtime(FrameRenderer& renderer) {
    if (!renderer.effects) renderer.effects = TRY(create_effect_runtime(renderer.gpu));
    return renderer.effects.get();
}

// Created on first use and owned by the renderer, in the same way as the effects.
Result<CloudRenderer*, EngineError> cloud_renderer(FrameRenderer& renderer) {
    if (!renderer.clouds) renderer.clouds = TRY(create_cloud_renderer(renderer.gpu));
    return renderer.clouds.get();
}

namespace {

// Running out of memory fails this frame only. Everything kept is released, since the next frame may need the
// room.
template <class Draw>
auto catch_shortage(FrameRenderer& renderer, const Draw& draw) -> decltype(draw()) {
    try {
        return draw();
    } catch (const std::bad_alloc&) {
        renderer.notes.clear();
        renderer.layers = {};
        // `finished` and `encoded` have to go together, because draw_and_encode takes the encoded
        // picture as valid whenever `finished` matches.
        renderer.drawn = renderer.finished = renderer.encoded = {};
        return frame_memory_error();
    }
}

// A frame's samples can be added up while they are drawn, but until then they hold the pictures of all their
// layers. Beyond this many bytes they are drawn immediately.
constexpr uint64_t max_undrawn_bytes = 256 << 20;

Result<Picture, EngineError> draw_scene(FrameRenderer& renderer, const Scene& scene) {
    begin_frame(renderer, scene.frame);
    const std::atomic<uint64_t>& pixels = renderer.gpu->pool->pixels_in_use;
    // The pool also counts pictures kept from earlier frames. Only what this frame adds is
    // measured against the limit, with `pixels` read anew before each sample.
    const uint64_t before = pixels;
    std::vector<Picture> samples{TRY(composite_sample_layers(renderer, scene.layers))};
    for (const auto& layers : scene.samples) {
        // A sample without layers of its own, or with layers equal to the scene's, reuses the
        // first picture. It is still added to the list, so that it keeps its weight in the
        // average.
        const bool same = !layers || std::ranges::equal(*layers, scene.layers, compare_layer_samples);
        if (pixels > before + max_undrawn_bytes)
            for (const Picture& sample : samples) sample.draw(*renderer.gpu);
        samples.push_back(same ? samples.front() : TRY(composite_sample_layers(renderer, *layers)));
    }
    const Picture drawn = TRY(average_samples(renderer, samples));
    const FrameSpec& frame = scene.frame;
    // Grain moves even when the frame stays the same, so the layers below it are drawn once and kept.
    if (frame.optics.grain > 0 && drawn.same_as(renderer.drawn)) drawn.draw(*renderer.gpu);
    // Set only after the comparison above, which needs the previous frame's picture. So a picture
    // is drawn early when it turns up a second time, not at its first use.
    renderer.drawn = drawn;
    Picture finished = TRY(
        apply_optics(renderer.compositor, drawn, frame.optics, uint64_t(frame.frame), frame.final_quality));
    renderer.notes.clear();
    finish_frame_before(renderer);
    if (renderer.ages_memory) age_gpu_pool(*renderer.gpu);
    return finished;
}

}  // namespace

Result<Picture, EngineError> render_scene_frame(FrameRenderer& renderer, const Scene& scene) {
    return catch_shortage(renderer, [&] { return draw_scene(renderer, scene); });
}

// ---- Pixels

struct FrameRead {
    // The buffer stays with its read until finish_read gives it back to the renderer.
    PixelReadback target;
    PixelRead read;
};

namespace {

Result<PendingFrame, EngineError> draw_and_encode(FrameRenderer& renderer, const Scene& scene) {
    const FrameSpec& frame = scene.frame;
    StageGpu& gpu = *renderer.gpu;
    const Picture finished = TRY(draw_scene(renderer, scene));
    if (!renderer.finished || !renderer.finished.same_as(finished)) {
        const bool dither = frame.optics.dither && !frame.transparent;
        // Cleared before encoding and set again after it has succeeded. A failure in between must
        // not leave a finished picture paired with the encoded form of another.
        renderer.finished = {};
        renderer.encoded =
            TRY(encode_output_texture(renderer.compositor, finished, true, dither, frame.optics.seed));
        renderer.finished = finished;
    }
    PendingFrame pending{
        {{}, frame.width, frame.height, frame.frame, frame.transparent}, renderer.encoded, {}};
    // `read` stays empty here, which tells finish_frame and write_pending that the encoded picture
    // itself provides the data.
    if (renderer.encoded.rows_here() || renderer.encoded.pixels_here()) return pending;

    auto read = std::make_shared<FrameRead>();
    const auto fits = [&](const PixelReadback& r) {
        return r.width == frame.width && r.height == frame.height;
    };
    // The buffer is taken out of the list while in use, so two frames under way never share one. A
    // film starts each frame before it finishes the last, and so alternates between two.
    const auto kept = std::ranges::find_if(renderer.readbacks, fits);
    if (kept != renderer.readbacks.end()) {
        read->target = std::move(*kept);
        renderer.readbacks.erase(kept);
    } else {
        // The buffers left here have another size. They are dropped, so that they do not pile up
        // when the size changes.
        renderer.readbacks.clear();
        read->target = TRY(create_pixel_readback(gpu, frame.width, frame.height));
    }
    read->read = TRY(start_pixel_read(gpu, read->target, *TRY(pending.encoded.texture(gpu)), {}));
    pending.read = std::move(read);
    return pending;
}

// `pending.read` must be set. The buffer goes back to the list only after a successful read;
// otherwise it is released with the pending frame.
Result<RenderedFrame, EngineError> finish_read(FrameRenderer& renderer, PendingFrame pending) {
    FrameRead& read = *pending.read;
    const std::shared_ptr<uint8_t> pixels = create_pixel_memory(*renderer.gpu, pending.frame.bytes());
    TRY(finish_pixel_read(*renderer.gpu, read.target, std::move(read.read), pixels.get()));
    renderer.readbacks.push_back(std::move(read.target));
    pending.frame.pixels = pixels;
    return std::move(pending.frame);
}

}  // namespace

Result<PendingFrame, EngineError> start_frame(FrameRenderer& renderer, const Scene& scene) {
    return catch_shortage(renderer, [&] { return draw_and_encode(renderer, scene); });
}

Result<RenderedFrame, EngineError> finish_frame(FrameRenderer& renderer, PendingFrame pending) {
    return catch_shortage(renderer, [&]() -> Result<RenderedFrame, EngineError> {
        if (pending.read) return finish_read(renderer, std::move(pending));
        pending.frame.pixels = TRY(pending.encoded.pixels(*renderer.gpu));
        return std::move(pending.frame);
    });
}

// Starts and finishes the same frame at once, for callers that need its pixels before they go on.
Result<RenderedFrame, EngineError> render_and_read_frame(FrameRenderer& renderer, const Scene& scene) {
    return finish_frame(renderer, TRY(start_frame(renderer, scene)));
}

}  // namespace stage
