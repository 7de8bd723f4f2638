// The viewer's commands.
#include <cmath>

#include "stage-media/still/encode.h"
#include "stage_bridge/packet.h"
#include "stage_bridge/thread.h"

namespace app {

using namespace stage;

namespace {

// Looks the bridge up in the app's registered state and turns a missing one into a refusal, so the
// commands below can use the result of TRY without testing for null.
Answer<std::shared_ptr<StageBridge>> bridge_of(const Caller& caller) {
    if (auto bridge = caller.find<StageBridge>()) return bridge;
    return fail(Refusal("무대 뷰어가 앱에 등록되지 않았다"));
}

// Queues the request and returns without waiting for it to run. Success only means that the bridge
// accepted it, so whatever goes wrong later on the drawing thread never reaches the page through
// this answer. Bad arguments therefore have to be refused before this call, as stage_seek does.
Answer<void> tell_stage(const Caller& caller, StageRequest request) {
    if (TRY(bridge_of(caller))->send(std::move(request))) return {};
    return fail(Refusal("무대 그리기 스레드가 멈췄다"));
}

Answer<ViewerInfo> stage_attach(Caller& caller, ChannelId events, ChannelId frames) {
    // Both channels are looked up here, while the command has its caller, and the request carries
    // them by value to the drawing state.
    const auto bridge = TRY(bridge_of(caller));
    return TRY(ask_stage<ViewerInfo>(*bridge, [to = caller.channel(events), shown = caller.channel(frames)](
                                                  auto& state) { return attach_viewer(state, to, shown); }));
}

Answer<ViewerInfo> stage_configure(Caller& caller, const ViewerConfig& config) {
    const auto bridge = TRY(bridge_of(caller));
    // The request holds its own copy of the configuration instead of a reference to the command's
    // argument.
    return TRY(
        ask_stage<ViewerInfo>(*bridge, [config](auto& state) { return configure_viewer(state, config); }));
}

Answer<PageBytes> stage_take_frame(Caller& caller) {
    // The frame comes straight from the bridge, without a request to the drawing state. If none is
    // waiting, the page gets empty bytes and no error.
    return TRY(bridge_of(caller))->take_frame().value_or(PageBytes());
}

Answer<void> stage_ack(Caller& caller) {
    return tell_stage(caller, [](DrawingThreadState& state) {
        // The test keeps the counter at zero when more acknowledgements arrive than there are
        // frames in flight.
        if (state.inflight > 0) --state.inflight;
    });
}

Answer<void> stage_play(Caller& caller, const std::optional<std::array<int64_t, 2>>& bounds) {
    // The bounds are captured by value, because the queued request can run after this command has
    // returned and its arguments are gone.
    return tell_stage(caller, [bounds](auto& state) { play(state, bounds); });
}

Answer<void> stage_pause(Caller& caller) {
    return tell_stage(caller, pause);
}

Answer<void> stage_seek(Caller& caller, double seconds, bool scrubbing, uint32_t seq) {
    // NaN and infinity are refused here, where the page can still get an answer.
    if (!std::isfinite(seconds)) return fail(Refusal("시각이 유한한 수가 아니다"));
    return tell_stage(caller, [=](auto& state) { seek(state, seconds, scrubbing, seq); });
}

Answer<PickResult> stage_pick(Caller& caller, double x, double y, int64_t frame) {
    if (!std::isfinite(x) || !std::isfinite(y)) return fail(Refusal("좌표가 유한한 수가 아니다"));
    const auto bridge = TRY(bridge_of(caller));
    return TRY(ask_stage<PickResult>(*bridge, [=](auto& state) { return pick_layer(state, x, y, frame); }));
}

Answer<std::vector<ControlEntry>> stage_controls(Caller& caller, uint64_t revision, int64_t frame,
                                                 const std::optional<std::string>& within,
                                                 const std::optional<double>& seconds) {
    const auto bridge = TRY(bridge_of(caller));
    // Without `within`, the layer name is empty and list_controls lists the scene itself.
    // `seconds` then has no effect.
    const OpenedArtboard opened = {within.value_or(""), seconds.value_or(0)};
    return TRY(ask_stage<std::vector<ControlEntry>>(
        *bridge, [=](auto& state) { return list_controls(state, revision, frame, opened); }));
}

Answer<PageBytes> stage_preview_effect(Caller& caller, PreviewArgs args) {
    const auto bridge = TRY(bridge_of(caller));
    // Read before the next statement moves `args` into the request.
    const bool interactive = args.interactive.value_or(false);
    const RenderedFrame frame = TRY(ask_stage<RenderedFrame>(
        *bridge, [args = std::move(args)](auto& state) { return draw_preview(state, args); }));
    // Interactive previews skip the PNG encoder and go out as raw pixels together with their size.
    // Other previews are encoded as PNG.
    if (interactive) return pixels_with_size(frame);
    auto png = encode_png({frame.width, frame.height}, {frame.pixels.get(), frame.bytes()});
    if (!png) return fail(Refusal(fmt_engine_error(EngineError::Encoding{png.error()})));
    return PageBytes{.type = "image/png", .head = *std::move(png)};
}

// Returns a frame in the quality and size of an export.
Answer<PageBytes> stage_still(Caller& caller, uint64_t revision, int64_t frame) {
    auto png = stage_request_frame(caller.app, FrameAt{frame, revision}, true, 1);
    if (!png) return fail(Refusal(png.error().text()));
    return PageBytes{.type = "image/png", .head = *std::move(png)};
}

Answer<double> stage_clock(Caller&) {
    return wall_clock_ms();
}

// Commands that only queue a request run on the main thread, which keeps them in the order in which the page
// sent them.
constexpr CommandRow rows[] = {
    row<stage_attach, "events", "frames">("stage_attach"),
    row<stage_configure, "config">("stage_configure"),
    row<stage_take_frame>("stage_take_frame"),
    row<stage_ack>("stage_ack", Thread::Main),
    row<stage_play, "bounds">("stage_play", Thread::Main),
    row<stage_pause>("stage_pause", Thread::Main),
    row<stage_seek, "seconds", "scrubbing", "seq">("stage_seek", Thread::Main),
    row<stage_pick, "x", "y", "frame">("stage_pick"),
    row<stage_controls, "revision", "frame", "within", "seconds">("stage_controls"),
    row<stage_preview_effect>("stage_preview_effect"),
    row<stage_still, "revision", "frame">("stage_still"),
    row<stage_clock>("stage_clock", Thread::Main),
};

}  // namespace

// `rows` has static storage, so the span stays valid for the life of the program.
const std::span<const CommandRow> stage_viewer_commands = rows;

}  // namespace app
