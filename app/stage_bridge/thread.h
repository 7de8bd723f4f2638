// The state of the drawing thread, and the steps of its work. No other thread may use this.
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

// Keeps the newest frame until a page fetches it.
struct FrameSlot {
    std::mutex lock;
    std::optional<PageBytes> frame;
};

// The properties of the document or test pattern that matter for playing.
struct PlaybackInfo {
    std::optional<uint64_t> revision = {};  // missing until there is a document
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
    std::function<void(StageRequest)> post;  // sends a request to this thread from any other

    ViewerConfig config = {};
    PlaybackInfo info = {};  // about the document

    // The prepared document, and the version from which it was made.
    std::optional<stage::PreparedDocument> document = {};
    SnapshotPtr snapshot = {};
    stage::EngineCaches caches = {};  // kept between two versions
    std::optional<DocumentFailure> document_error = {};
    std::optional<uint64_t> announced = {};            // the last revision that was sent to the page
    std::optional<std::filesystem::path> ffmpeg = {};  // set after it was found and tested

    bool playing = false;
    std::optional<std::array<int64_t, 2>> bounds = {};
    Clock::time_point play_started = Clock::now();
    int64_t play_start_frame = 0, current_frame = 0;

    int64_t render_frame = 0;
    PendingRender pending_render = PendingRender::None;
    uint32_t inflight = 0;  // number of frames that the page hasn't acknowledged yet
    uint32_t dropped = 0;   // number of frames that were skipped
    uint32_t seq = 0;
    Clock::time_point last_sent = Clock::now();
    std::optional<Channel> events_channel = {}, frames_channel = {};

    stage::SharedGpu gpu = {};
    std::shared_ptr<std::atomic<bool>> device_lost = std::make_shared<std::atomic<bool>>(false);
    std::shared_ptr<stage::FrameRenderer> renderer = {}, side_renderer = {};
    std::optional<stage::RenderedFrame> ready_frame = {};  // replaces all frames in benchmarks
    std::optional<stage::PreparedDocument> preview = {};   // the edited copy for the last preview, if needed

    stage::FontCache drawn_fonts = {};  // for the outlines of texts

    std::deque<std::shared_ptr<StageOutputJob>> output_queue = {};
    std::shared_ptr<OutputRun> running_export = {};
    bool export_draws = false;  // false if no export is running, or its current step runs on another thread

    PlaybackInfo source() const;  // describes the document or the test pattern, whichever is shown
};

// ---- The document (document.cpp)

// Prepares the open film's current version. Returns true if it was a different one.
StageResult<bool> sync_prepared_document(DrawingThreadState& state);
// Moves everything that is still useful from the caches to the new document.
StageResult<stage::PreparedDocument> prepare_document(DrawingThreadState& state, stage::VersionPtr version,
                                                      const std::filesystem::path& folder,
                                                      stage::EngineCaches& caches);
int64_t frame_count(const stage::Project& project);
StageResult<stage::PreparedDocument*> open_document(DrawingThreadState& state);
// Returns the document for drawing this frame.
StageResult<stage::PreparedDocument*> document_at_frame(DrawingThreadState& state, int64_t frame);
StageThreadError engine_error_record(const stage::EngineError& error);

// ---- Frames (frames.cpp)

StageResult<stage::FrameRenderer*> frame_renderer(DrawingThreadState& state);
// Returns the renderer for previews and single frames. The viewer has its own, which keeps its state and can
// continue at once.
StageResult<stage::FrameRenderer*> side_renderer(DrawingThreadState& state);
StageResult<stage::RenderedFrame> draw_scene(stage::FrameRenderer& renderer,
                                             const stage::Result<stage::Scene, stage::EngineError>& scene);
StageResult<stage::RenderedFrame> render_document_frame(DrawingThreadState& state, int64_t frame,
                                                        bool final_quality);
// Moves the playhead and shows a frame if one is due. Returns false if none was sent.
bool stage_viewer_tick(DrawingThreadState& state);

// ---- Events for pages (requests.cpp)

void send_viewer_error(DrawingThreadState& state, const StageThreadError& error);
void send_viewer_event(DrawingThreadState& state, std::string json);

// ---- Requests (requests.cpp)

StageResult<ViewerInfo> attach_viewer(DrawingThreadState& state, Channel events, Channel frames);
StageResult<ViewerInfo> configure_viewer(DrawingThreadState& state, const ViewerConfig& config);
void play(DrawingThreadState& state, std::optional<std::array<int64_t, 2>> bounds);
void pause(DrawingThreadState& state);
void seek(DrawingThreadState& state, double seconds, bool scrubbing, uint32_t seq);
// Checks the open film, and tells the page if there is a new version.
void stage_viewer_refresh(DrawingThreadState& state);
struct SelectedFrame {
    stage::RenderedFrame frame;
    double scale = 1;  // the scale at which it was drawn
};
StageResult<SelectedFrame> render_selected_frame(DrawingThreadState& state, const FrameSelector& at,
                                                 bool final_quality, double scale);

// ---- Exports (exports.cpp)

// Draws the next frame of the running export, or starts one.
void advance_exports(DrawingThreadState& state);

// ---- Information about a frame (pick.cpp, controls.cpp, preview.cpp)

StageResult<PickResult> pick_layer(DrawingThreadState& state, double x, double y, int64_t frame);
StageResult<std::vector<ControlEntry>> list_controls(DrawingThreadState& state, uint64_t revision,
                                                     int64_t frame, const OpenedArtboard& opened = {});
StageResult<stage::RenderedFrame> draw_preview(DrawingThreadState& state, const PreviewArgs& args);
// Whether the layer has a visible place in the picture.
bool can_be_pointed_at(const stage::SceneLayer& layer);

}  // namespace app
