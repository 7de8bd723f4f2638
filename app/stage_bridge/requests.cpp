// Handles the requests of the viewer's page.
#include <cmath>

#include "base/message.h"
#include "stage-engine/scene/build.h"
#include "stage_bridge/thread.h"

namespace app {

using namespace stage;

// The pattern has playback values of its own, with sides limited to 16 to 7680 and 16 to 4320
// whatever the page configures. Members that aren't named here keep their defaults.
PlaybackInfo DrawingThreadState::source() const {
    if (config.source == ViewerSource::Document) return info;
    return {.frame_count = 300,
            .width = std::clamp(config.project_width, 16u, 7680u),
            .height = std::clamp(config.project_height, 16u, 4320u)};
}

namespace {

StageResult<ViewerInfo> viewer_info(DrawingThreadState& state) {
    // Has to succeed before the adapter's name is read from state.gpu below.
    TRY(frame_renderer(state));
    const PlaybackInfo source = state.source();
    const bool pattern = state.config.source == ViewerSource::Pattern;
    return ViewerInfo{.project_width = source.width,
                      .project_height = source.height,
                      .fps_num = source.fps.num(),
                      .fps_den = source.fps.den(),
                      .frame_count = uint64_t(source.frame_count),
                      .revision = source.revision,
                      .grid = pattern ? std::optional(std::array{16u, 9u}) : std::nullopt,
                      .gpu = state.gpu->adapter_name,
                      .backend = "Vulkan",
                      .config = state.config};
}

void send_info(DrawingThreadState& state) {
    const auto info = viewer_info(state);
    if (!info) return;
    JsonWriter out;
    write_json(out, *info);
    // The info is written as text and parsed again, which turns it into a value that can be nested
    // in the event.
    send_viewer_event(state,
                      json_text(JsonValue::Object{{"kind", "info"}, {"info", *parse_json(out.take())}}));
}

void send_state(DrawingThreadState& state) {
    JsonWriter out;
    out.begin_object();
    out.key("kind"), out.text("state");
    out.key("playing"), out.boolean(state.playing);
    out.key("frame"), out.integer(state.current_frame);
    // Derived from the frame, so the two always agree: frame 45 at 30 fps is sent as 1.5 seconds.
    out.key("seconds"), out.number(time_of_frame(state.source().fps, state.current_frame));
    out.end_object();
    send_viewer_event(state, out.take());
}

// Draws nothing itself. It leaves one request in the state, and a later call replaces it. Wrapping
// comes first, because the film may have become shorter since the frame was chosen.
void show_current_frame(DrawingThreadState& state, PendingRender quality) {
    state.current_frame = wrap_frame(state.current_frame, state.source().frame_count);
    state.render_frame = state.current_frame;
    state.pending_render = quality;
}

// Updates the document for a page that learns about it from the answer, without a separate event.
void sync_for_answer(DrawingThreadState& state) {
    (void)sync_prepared_document(state);  // errors are kept in the state
    // Marks the revision as known, so the next stage_viewer_refresh doesn't send the same info
    // again.
    state.announced = state.info.revision;
}

}  // namespace

void send_viewer_event(DrawingThreadState& state, std::string json) {
    // Without an attached page the event is dropped, so callers needn't check for one.
    if (state.events_channel) state.app.events.send(*state.events_channel, std::move(json));
}

void send_viewer_error(DrawingThreadState& state, const StageThreadError& error) {
    JsonWriter out;
    out.begin_object();
    out.key("kind"), out.text("error");
    out.key("code"), out.text(error.code);
    out.key("message"), out.text(error.message);
    out.key("hint"), out.text(error.hint);
    out.end_object();
    send_viewer_event(state, out.take());
}

StageResult<ViewerInfo> attach_viewer(DrawingThreadState& state, Channel events, Channel frames) {
    // The channels are set first, so the error and the state sent below reach the new page. The
    // count of frames in flight starts again, since it belonged to the previous channel.
    state.events_channel = std::move(events);
    state.frames_channel = std::move(frames);
    state.inflight = 0;
    sync_for_answer(state);
    ViewerInfo info = TRY(viewer_info(state));
    // sync_for_answer has ignored the error, so the page learns of it here.
    if (state.document_error) send_viewer_error(state, state.document_error->error);
    show_current_frame(state, PendingRender::Final);
    send_state(state);
    return info;
}

StageResult<ViewerInfo> configure_viewer(DrawingThreadState& state, const ViewerConfig& config) {
    // Stored before anything else, because source() and viewer_info read the configuration from
    // the state.
    state.config = config;
    state.inflight = state.dropped = 0;
    if (config.source == ViewerSource::Document) sync_for_answer(state);
    show_current_frame(state, PendingRender::Final);
    return viewer_info(state);
}

void stage_viewer_refresh(DrawingThreadState& state) {
    const auto synced = sync_prepared_document(state);
    if (!synced) send_viewer_error(state, synced.error());
    // An error has been sent by now even if the revision is unchanged. For the pattern, the
    // document's revision isn't announced, as the page doesn't show it.
    if (state.info.revision == state.announced || state.config.source == ViewerSource::Pattern) return;
    state.announced = state.info.revision;
    send_info(state);
    // After a failed update the page gets the new info, but no new frame is requested.
    if (!synced) return;
    const bool draft = state.playing && !state.config.play_final;
    show_current_frame(state, draft ? PendingRender::Draft : PendingRender::Final);
}

void play(DrawingThreadState& state, std::optional<std::array<int64_t, 2>> bounds) {
    stage_viewer_refresh(state);
    state.bounds = bounds;
    // New bounds take effect during playback too, but the clock isn't started again and no event
    // is sent.
    if (state.playing) return;
    state.playing = true;
    // The time and the frame form a pair: this frame was current at this time. Seeking renews
    // both, or playback would continue from the old place.
    state.play_started = Clock::now();
    state.play_start_frame = state.current_frame;
    state.dropped = 0;
    send_state(state);
}

void pause(DrawingThreadState& state) {
    // Only a real change sends an event. The frame is requested in either case, so a draft left by
    // playback or scrubbing is replaced by a final picture.
    if (std::exchange(state.playing, false)) send_state(state);
    show_current_frame(state, PendingRender::Final);
}

void seek(DrawingThreadState& state, double seconds, bool scrubbing, uint32_t seq) {
    stage_viewer_refresh(state);
    const PlaybackInfo source = state.source();
    constexpr double far = 1e9;  // beyond the end of every film, and still valid as a frame's number
    state.current_frame = frame_at(source.fps, std::clamp(seconds, 0.0, far));
    // Keeps the highest number, so a request that arrives late can't set it back.
    state.seq = std::max(state.seq, seq);
    show_current_frame(state, state.playing || scrubbing ? PendingRender::Draft : PendingRender::Final);
    state.play_started = Clock::now();
    // Read after show_current_frame, which may have wrapped the frame.
    state.play_start_frame = state.current_frame;
}

// ---- Single frames

namespace {

StageResult<int64_t> select_frame(const DrawingThreadState& state, const FrameSelector& at) {
    if (const auto* seconds = std::get_if<double>(&at)) {
        // Rejects NaN, infinity and negative times before the conversion to a frame. Very late
        // times are cut to 1e9 seconds, as in seek.
        if (std::isfinite(*seconds) && *seconds >= 0)
            return frame_at(state.info.fps, std::min(*seconds, 1e9));
        return fail(StageThreadError{fill("시각 {}은 쓸 수 없다", *seconds), "bad_request",
                                     "0 이상의 유한한 초를 주세요."});
    }
    const auto& [frame, revision, _] = std::get<FrameAt>(at);
    // A document with errors isn't refused here, because its revision is right. Drawing it reports the error.
    if (revision && state.info.revision != revision) {
        return fail(StageThreadError{"그리기 전에 문서가 변경되었습니다.", "stale_revision",
                                     "stage_summary로 최신 개정을 확인하세요."});
    }
    return frame;
}

}  // namespace

StageResult<SelectedFrame> render_selected_frame(DrawingThreadState& state, const FrameSelector& at,
                                                 bool final_quality, double scale) {
    // Runs before the frame is selected, so that the requested revision is compared with the
    // newest one.
    stage_viewer_refresh(state);
    FrameRenderer& renderer = *TRY(side_renderer(state));
    const int64_t frame = TRY(select_frame(state, at));
    PreparedDocument& document = *TRY(document_at_frame(state, frame));
    // The scale in the result is the one really used. A draft at 0.5 is drawn small and returns
    // 0.5, while a final frame ignores the request and returns 1.
    const bool small = !final_quality && scale < 1;  // drafts can be drawn at their final size
    auto scene =
        small ? build_frame_scene(document, frame, scale) : plan_frame_scene(document, frame, final_quality);
    // A failed scene is left alone here, and draw_scene receives its error. A selector given in
    // seconds has no wish for transparency, so the scene keeps its own setting.
    if (const auto* wanted = std::get_if<FrameAt>(&at); scene && wanted) {
        scene->frame.transparent = wanted->transparent;
    }
    return SelectedFrame{TRY(draw_scene(renderer, scene)), small ? scale : 1};
}

}  // namespace app
