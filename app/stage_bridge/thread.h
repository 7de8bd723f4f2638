// What the drawing thread holds, and the steps of its work. Only that thread touches any of this.
#pragma once

#include <atomic>
#include <deque>

#include "stage-engine/prepared.h"
#include "stage-gpu/device.h"
#include "stage-paint/fonts/font_cache.h"
#include "stage_bridge/bridge.h"
#include "stage_bridge/controls.h"
#include "stage_bridge/frame_clock.h"
#include "stage_bridge/preview.h"
#include "stage_bridge/viewer.h"
#include "stage_output/run.h"

namespace app {

enum class PendingRender : uint8_t { None, Draft, Final };

// Where the newest frame waits for pages that come for it.
struct FrameSlot {
    std::mutex lock;
    std::optional<PageBytes> frame;
};

// What is shown, as far as playing needs to know it.
struct PlaybackInfo {
    std::optional<uint64_t> revision = {};  // none until a document is there
    int64_t frame_count = 0;
    uint32_t width = 1920, height = 1080;
    stage::FpsParts fps = {};
};

struct DocumentFailure {
    SnapshotPtr snapshot;
    StageThreadError error;
};

struct DrawingThreadState {
    App& app;
    std::shared_ptr<FrameSlot> latest_frame;
    std::function<void(StageRequest)> post;  // to this thread, from any other

    ViewerConfig config = {};
    PlaybackInfo info = {};  // of the document

    // The document as it can be drawn, and the version that it was made from.
    std::optional<stage::PreparedDocument> document = {};
    SnapshotPtr snapshot = {};
    stage::EngineCaches caches = {};  // between two versions
    std::optional<DocumentFailure> document_error = {};
    std::optional<uint64_t> announced = {};            // the revision that the page knows
    std::optional<std::filesystem::path> ffmpeg = {};  // once it was found and ran

    bool playing = false;
    std::optional<std::array<int64_t, 2>> bounds = {};
    Clock::time_point play_started = Clock::now();
    int64_t play_start_frame = 0, current_frame = 0;

    int64_t render_frame = 0;
    PendingRender pending_render = PendingRender::None;
    uint32_t inflight = 0;  // frames that the page hasn't acknowledged
    uint32_t dropped = 0;   // frames that the clock passed over
    uint32_t seq = 0;
    Clock::time_point last_sent = Clock::now();
    std::optional<Channel> events_channel = {}, frames_channel = {};

    stage::SharedGpu gpu = {};
    std::shared_ptr<std::atomic<bool>> device_lost = std::make_shared<std::atomic<bool>>(false);
    std::shared_ptr<stage::FrameRenderer> renderer = {}, side_renderer = {};
    std::optional<stage::RenderedFrame> ready_frame = {};  // shown instead of all others, by benchmarks
    std::optional<stage::PreparedDocument> preview = {};   // of the last one that needed an edited copy

    stage::FontCache drawn_fonts = {};  // for the outlines of texts

    std::deque<std::shared_ptr<StageOutputJob>> output_queue = {};
    std::shared_ptr<OutputRun> running_export = {};
    bool export_draws = false;  // else a step of it runs elsewhere, or none runs

    PlaybackInfo source() const;  // of what is shown: the document, or the test pattern
};

// ---- The document (document.cpp)

// Brings the prepared document to the open film's version. True when it was another one.
StageResult<bool> sync_prepared_document(DrawingThreadState& state);
// Whatever is prepared already comes out of the caches, and goes into the document.
StageResult<stage::PreparedDocument> prepare_document(DrawingThreadState& state, stage::VersionPtr version,
                                                      const std::filesystem::path& folder,
                                                      stage::EngineCaches& caches);
int64_t frame_count(const stage::Project& project);
StageResult<stage::PreparedDocument*> open_document(DrawingThreadState& state);
// For whoever needs the document at a frame of it.
StageResult<stage::PreparedDocument*> document_at_frame(DrawingThreadState& state, int64_t frame);
StageThreadError engine_error_record(const stage::EngineError& error);

// ---- Frames (frames.cpp)

StageResult<stage::FrameRenderer*> frame_renderer(DrawingThreadState& state);
// For previews and single frames: the viewer's own keeps the film as it was, and goes on with it at once.
StageResult<stage::FrameRenderer*> side_renderer(DrawingThreadState& state);
StageResult<stage::RenderedFrame> draw_scene(stage::FrameRenderer& renderer,
                                             const stage::Result<stage::Scene, stage::EngineError>& scene);
StageResult<stage::RenderedFrame> render_document_frame(DrawingThreadState& state, int64_t frame,
                                                        bool final_quality);
// Moves the playhead, and shows a frame when one is due. False when none was sent.
bool stage_viewer_tick(DrawingThreadState& state);

// ---- What pages are told (requests.cpp)

void send_viewer_error(DrawingThreadState& state, const StageThreadError& error);
void send_viewer_event(DrawingThreadState& state, std::string json);

// ---- Requests (requests.cpp)

StageResult<ViewerInfo> attach_viewer(DrawingThreadState& state, Channel events, Channel frames);
StageResult<ViewerInfo> configure_viewer(DrawingThreadState& state, const ViewerConfig& config);
void play(DrawingThreadState& state, std::optional<std::array<int64_t, 2>> bounds);
void pause(DrawingThreadState& state);
void seek(DrawingThreadState& state, double seconds, bool scrubbing, uint32_t seq);
// Looks at the open film, and tells the page when it is another version.
void stage_viewer_refresh(DrawingThreadState& state);
struct SelectedFrame {
    stage::RenderedFrame frame;
    double scale = 1;  // at which it was drawn
};
StageResult<SelectedFrame> render_selected_frame(DrawingThreadState& state, const FrameSelector& at,
                                                 bool final_quality, double scale);

// ---- Exports (exports.cpp)

// Draws the next frame of the running export, or starts one.
void advance_exports(DrawingThreadState& state);

// ---- Questions about a frame (pick.cpp, controls.cpp, preview.cpp)

StageResult<PickResult> pick_layer(DrawingThreadState& state, double x, double y, int64_t frame);
StageResult<std::vector<ControlEntry>> list_controls(DrawingThreadState& state, uint64_t revision,
                                                     int64_t frame);
StageResult<stage::RenderedFrame> draw_preview(DrawingThreadState& state, const PreviewArgs& args);
// Has a place in the picture.
bool can_be_pointed_at(const stage::SceneLayer& layer);

}  // namespace app
