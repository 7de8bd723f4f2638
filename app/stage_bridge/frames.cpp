// The viewer's frames: when they are due, how they are drawn, and how they reach the page.
#include <cstdio>

#include "base/message.h"
#include "stage_bridge/packet.h"
#include "stage_bridge/pattern.h"
#include "stage_bridge/thread.h"

namespace app {

using namespace stage;

// ---- Drawing

namespace {

// The callbacks capture no reference to `state`. Losing the device only sets the shared flag; the
// cleanup waits until `frame_renderer` next runs. Other errors are just logged.
GpuEvents gpu_events(const DrawingThreadState& state) {
    return {
        .lost =
            [lost = state.device_lost](const std::string& reason) {
                std::fprintf(stderr, "[stage2] GPU 장치를 잃었다: %s\n", reason.c_str());
                *lost = true;
            },
        .error =
            [](const std::string& text) {
                std::fprintf(stderr, "[stage2] 잡히지 않은 GPU 오류: %s\n", text.c_str());
            },
    };
}

}  // namespace

// Creates the GPU and its renderer on first use, and again after the device was lost. The returned
// pointer belongs to `state` and becomes invalid when a later call handles a loss, so it shouldn't
// be kept between frames.
StageResult<FrameRenderer*> frame_renderer(DrawingThreadState& state) {
    // Reading and clearing the flag in one step means that each loss is handled once, and that a
    // loss reported from now on is noticed by the next call.
    if (state.device_lost->exchange(false)) {
        // Pictures on the lost device no longer exist.
        state.renderer.reset(), state.side_renderer.reset(), state.gpu.reset();
        state.document.reset(), state.preview.reset(), state.caches = {};
        if (auto synced = sync_prepared_document(state); !synced) return fail(std::move(synced).error());
    }
    // Also true after the reset above, so recovery and first use share this path. `renderer` is
    // replaced together with `gpu`, because it is bound to that device.
    if (!state.gpu) {
        auto made = create_stage_gpu(gpu_events(state));
        if (!made) {
            return fail(
                StageThreadError{fmt_gpu_error(made.error()), "gpu", "그래픽 드라이버를 확인하세요."});
        }
        state.gpu = *std::move(made);
        state.renderer = create_frame_renderer(state.gpu);
    }
    return state.renderer.get();
}

// A second renderer on the same GPU. `frame_renderer` has to run first: it makes sure that there
// is a GPU, and drops a side renderer whose device was lost.
StageResult<FrameRenderer*> side_renderer(DrawingThreadState& state) {
    TRY(frame_renderer(state));
    if (!state.side_renderer) state.side_renderer = create_frame_renderer(state.gpu);
    return state.side_renderer.get();
}

// Takes the planning result unopened, so that errors from planning and from drawing become the
// same kind of record.
StageResult<RenderedFrame> draw_scene(FrameRenderer& renderer, const Result<Scene, EngineError>& scene) {
    if (!scene) return fail(engine_error_record(scene.error()));
    auto frame = render_and_read_frame(renderer, *scene);
    if (!frame) return fail(engine_error_record(frame.error()));
    return *std::move(frame);
}

StageResult<RenderedFrame> render_document_frame(DrawingThreadState& state, int64_t frame,
                                                 bool final_quality) {
    // A ready picture is used for any frame and quality; only its frame number is updated.
    if (state.ready_frame) {
        state.ready_frame->frame = frame;
        return *state.ready_frame;
    }
    // The renderer comes before the document, because handling a lost device discards the document
    // and prepares it again. A reference taken earlier would dangle.
    FrameRenderer& renderer = *TRY(frame_renderer(state));
    PreparedDocument& document = *TRY(document_at_frame(state, frame));
    return draw_scene(renderer, plan_frame_scene(document, frame, final_quality));
}

// ---- Playing

namespace {

// Overwrites a frame that is still waiting, so at most one is owed. `current_frame` is the
// playhead, and `render_frame` is what `show_frame` will draw.
void owe_playing_frame(DrawingThreadState& state, int64_t frame) {
    state.current_frame = state.render_frame = frame;
    state.pending_render = state.config.play_final ? PendingRender::Final : PendingRender::Draft;
}

// Skips frames that can't be shown in time, and doesn't catch up.
void advance_playhead(DrawingThreadState& state, Clock::time_point now) {
    const PlaybackInfo source = state.source();
    const PlayRange range = play_range(source.frame_count, state.bounds);
    const bool has_room = state.inflight < state.config.inflight_limit();
    // Here the pace comes from the page, not the clock: the next frame is owed as soon as there is
    // room and nothing is waiting, so no frame is skipped.
    if (state.config.free_run) {
        if (has_room && state.pending_render == PendingRender::None) {
            owe_playing_frame(state, range.wrap(state.current_frame + 1));
        }
        return;
    }
    const int64_t passed = frame_at(source.fps, seconds_since(state.play_started, now));
    const int64_t frame = range.wrap(state.play_start_frame + passed);
    if (frame == state.current_frame) return;
    // Counts steps forward, also across the loop's end. In the range 10 to 20, going from 18 to 12
    // gives wrap(4) - 10 = 4 steps: 19, 10, 11, 12.
    const int64_t steps = range.wrap(range.first + frame - state.current_frame) - range.first;
    // With room, the last step is shown and not missed, so 4 steps miss 3 frames; without room,
    // all 4 are missed. The maximum prevents an underflow if `current_frame` lies outside the
    // range and `steps` is 0.
    const uint64_t missed = uint64_t(has_room ? std::max<int64_t>(steps, 1) - 1 : steps);
    state.dropped = uint32_t(std::min<uint64_t>(state.dropped + missed, UINT32_MAX));
    // Without room only the playhead moves. A draw that is already pending keeps its
    // `render_frame`.
    has_room ? owe_playing_frame(state, frame) : void(state.current_frame = frame);
}

// ---- Sending

// Returns false if the page won't acknowledge the packet, which then must not be counted.
bool deliver_packet(DrawingThreadState& state, PageBytes packet, const FrameHead& head) {
    if (state.config.transport == ViewerTransport::Channel) {
        if (!state.frames_channel) {
            send_viewer_error(state, {"화면이 아직 붙지 않았다"});
            return false;
        }
        state.app.events.send(*state.frames_channel, std::move(packet));
        return true;
    }
    {
        std::lock_guard guard(state.latest_frame->lock);
        // A frame still in this slot was never fetched and won't be acknowledged, so it is no
        // longer counted. The caller then counts its replacement: 1 becomes 0 and 1 again. The
        // count may already be 0 after the timeout in `stage_viewer_tick`.
        if (state.latest_frame->frame && state.inflight > 0) --state.inflight;
        state.latest_frame->frame = std::move(packet);
    }
    // Sent after the slot is filled, so that a page that reacts at once finds this frame or a
    // newer one.
    send_viewer_event(state, fill(R"({"kind":"frame","frame":{},"seq":{}})", head.frame, head.seq));
    return true;
}

bool show_frame(DrawingThreadState& state, bool final_quality) {
    const auto start = Clock::now();
    const auto render =
        state.config.source == ViewerSource::Pattern ? render_test_pattern : render_document_frame;
    const auto frame = render(state, state.render_frame, final_quality);
    if (!frame) {
        send_viewer_error(state, frame.error());
        return false;
    }
    FrameHead head = {
        .frame = frame->frame,
        .gpu_done = wall_clock_ms(),
        .render_ms = std::chrono::duration<float, std::milli>(Clock::now() - start).count(),
        .seq = state.seq,
        .dropped = state.dropped,
        .final_quality = final_quality,
        .playing = state.playing,
    };
    // Holds for raw packets; `jpeg_packet` sets a later time once it has compressed the picture.
    head.sent = head.gpu_done;
    PageBytes packet;
    if (state.config.transport == ViewerTransport::Jpeg) {
        auto made = jpeg_packet(head, *frame, state.config.jpeg_quality);
        if (!made) {
            send_viewer_error(state, {fill("JPEG로 압축하지 못했다: {}", made.error())});
            return false;
        }
        packet = *std::move(made);
    } else {
        packet = raw_packet(head, *frame);
    }
    // Only a delivered packet counts as in flight and restarts the timeout. Otherwise failures
    // would use up the room for later frames.
    if (!deliver_packet(state, std::move(packet), head)) return false;
    ++state.inflight;
    state.last_sent = Clock::now();
    return true;
}

}  // namespace

// Returns true only if a frame was handed over. The owed frame is taken before drawing, so a
// failed one is reported once and not retried on every tick.
bool stage_viewer_tick(DrawingThreadState& state) {
    const auto now = Clock::now();
    // A page that has stopped answering must not block the film forever.
    if (now - state.last_sent > std::chrono::milliseconds(500)) state.inflight = 0;
    // Comes before the check for room, so that the playhead keeps time and missed frames are
    // counted even while the page is busy.
    if (state.playing) advance_playhead(state, now);
    if (state.inflight >= state.config.inflight_limit()) return false;
    // Taken only when there is room; until then, the request stays pending.
    const PendingRender wanted = std::exchange(state.pending_render, PendingRender::None);
    if (wanted == PendingRender::None) return false;
    // An empty film has nothing to draw, but with a document error the attempt continues.
    if (state.source().frame_count == 0 && !state.document_error) return false;
    return show_frame(state, wanted == PendingRender::Final);
}

}  // namespace app
