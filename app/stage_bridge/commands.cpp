// The viewer's commands.
#include <cmath>

#include "stage-media/still/encode.h"
#include "stage_bridge/packet.h"
#include "stage_bridge/thread.h"

namespace app {

using namespace stage;

struct AttachArgs {
    ChannelId events, frames;
};
constexpr JsonMember attach_members[] = {json_member<&AttachArgs::events>("events", Required),
                                         json_member<&AttachArgs::frames>("frames", Required)};
constexpr JsonRecord attach_record = {"AttachArgs", attach_members};
constexpr const JsonRecord& json_record(AttachArgs*) {
    return attach_record;
}

struct ConfigureArgs {
    ViewerConfig config;
};
constexpr JsonMember configure_members[] = {json_member<&ConfigureArgs::config>("config", Required)};
constexpr JsonRecord configure_record = {"ConfigureArgs", configure_members};
constexpr const JsonRecord& json_record(ConfigureArgs*) {
    return configure_record;
}

struct PlayArgs {
    std::optional<std::array<int64_t, 2>> bounds;
};
constexpr JsonMember play_members[] = {json_member<&PlayArgs::bounds>("bounds", Always)};
constexpr JsonRecord play_record = {"PlayArgs", play_members};
constexpr const JsonRecord& json_record(PlayArgs*) {
    return play_record;
}

struct SeekArgs {
    double seconds = 0;
    bool scrubbing = false;
    uint32_t seq = 0;
};
constexpr JsonMember seek_members[] = {json_member<&SeekArgs::seconds>("seconds", Required),
                                       json_member<&SeekArgs::scrubbing>("scrubbing", Required),
                                       json_member<&SeekArgs::seq>("seq", Required)};
constexpr JsonRecord seek_record = {"SeekArgs", seek_members};
constexpr const JsonRecord& json_record(SeekArgs*) {
    return seek_record;
}

struct PickArgs {
    double x = 0, y = 0;
    int64_t frame = 0;
};
constexpr JsonMember pick_members[] = {json_member<&PickArgs::x>("x", Required),
                                       json_member<&PickArgs::y>("y", Required),
                                       json_member<&PickArgs::frame>("frame", Required)};
constexpr JsonRecord pick_record = {"PickArgs", pick_members};
constexpr const JsonRecord& json_record(PickArgs*) {
    return pick_record;
}

struct ControlsArgs {
    uint64_t revision = 0;
    int64_t frame = 0;
};
constexpr JsonMember controls_members[] = {json_member<&ControlsArgs::revision>("revision", Required),
                                           json_member<&ControlsArgs::frame>("frame", Required)};
constexpr JsonRecord controls_record = {"ControlsArgs", controls_members};
constexpr const JsonRecord& json_record(ControlsArgs*) {
    return controls_record;
}

namespace {

Answer<std::shared_ptr<StageBridge>> bridge_of(const Caller& caller) {
    if (auto bridge = caller.find<StageBridge>()) return bridge;
    return fail(Refusal("무대 뷰어가 앱에 등록되지 않았다"));
}

Answer<void> tell_stage(const Caller& caller, StageRequest request) {
    if (TRY(bridge_of(caller))->send(std::move(request))) return {};
    return fail(Refusal("무대 그리기 스레드가 멈췄다"));
}

Answer<ViewerInfo> stage_attach(Caller& caller, const AttachArgs& args) {
    const auto bridge = TRY(bridge_of(caller));
    return TRY(ask_stage<ViewerInfo>(
        *bridge, [events = caller.channel(args.events), frames = caller.channel(args.frames)](auto& state) {
            return attach_viewer(state, events, frames);
        }));
}

Answer<ViewerInfo> stage_configure(Caller& caller, const ConfigureArgs& args) {
    const auto bridge = TRY(bridge_of(caller));
    return TRY(ask_stage<ViewerInfo>(
        *bridge, [config = args.config](auto& state) { return configure_viewer(state, config); }));
}

Answer<PageBytes> stage_take_frame(Caller& caller) {
    return TRY(bridge_of(caller))->take_frame().value_or(PageBytes());
}

Answer<void> stage_ack(Caller& caller) {
    return tell_stage(caller, [](DrawingThreadState& state) {
        if (state.inflight > 0) --state.inflight;
    });
}

Answer<void> stage_play(Caller& caller, const PlayArgs& args) {
    return tell_stage(caller, [bounds = args.bounds](auto& state) { play(state, bounds); });
}

Answer<void> stage_pause(Caller& caller) {
    return tell_stage(caller, pause);
}

Answer<void> stage_seek(Caller& caller, const SeekArgs& args) {
    if (!std::isfinite(args.seconds)) return fail(Refusal("시각이 유한한 수가 아니다"));
    return tell_stage(caller, [args](auto& state) { seek(state, args.seconds, args.scrubbing, args.seq); });
}

Answer<PickResult> stage_pick(Caller& caller, const PickArgs& args) {
    if (!std::isfinite(args.x) || !std::isfinite(args.y)) return fail(Refusal("좌표가 유한한 수가 아니다"));
    const auto bridge = TRY(bridge_of(caller));
    return TRY(ask_stage<PickResult>(
        *bridge, [args](auto& state) { return pick_layer(state, args.x, args.y, args.frame); }));
}

Answer<std::vector<ControlEntry>> stage_controls(Caller& caller, const ControlsArgs& args) {
    const auto bridge = TRY(bridge_of(caller));
    return TRY(ask_stage<std::vector<ControlEntry>>(
        *bridge, [args](auto& state) { return list_controls(state, args.revision, args.frame); }));
}

Answer<PageBytes> stage_preview_effect(Caller& caller, PreviewArgs args) {
    const auto bridge = TRY(bridge_of(caller));
    const bool interactive = args.interactive.value_or(false);
    const RenderedFrame frame = TRY(ask_stage<RenderedFrame>(
        *bridge, [args = std::move(args)](auto& state) { return draw_preview(state, args); }));
    if (interactive) return pixels_with_size(frame);
    auto png = encode_png({frame.width, frame.height}, {frame.pixels.get(), frame.bytes()});
    if (!png) return fail(Refusal(fmt_engine_error(EngineError::Encoding{png.error()})));
    return PageBytes{.type = "image/png", .head = *std::move(png)};
}

Answer<double> stage_clock(Caller&) {
    return wall_clock_ms();
}

// What only queues a request runs at once: so requests keep the order in which the page sent them.
constexpr CommandRow rows[] = {
    row<stage_attach>("stage_attach"),
    row<stage_configure>("stage_configure"),
    row<stage_take_frame>("stage_take_frame"),
    row<stage_ack>("stage_ack", Thread::Main),
    row<stage_play>("stage_play", Thread::Main),
    row<stage_pause>("stage_pause", Thread::Main),
    row<stage_seek>("stage_seek", Thread::Main),
    row<stage_pick>("stage_pick"),
    row<stage_controls>("stage_controls"),
    row<stage_preview_effect>("stage_preview_effect"),
    row<stage_clock>("stage_clock", Thread::Main),
};

}  // namespace

const std::span<const CommandRow> stage_viewer_commands = rows;

}  // namespace app
