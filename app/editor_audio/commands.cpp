#include "editor_audio/commands.h"

#include <cstdlib>

#include "editor_audio/device/sound_server.h"
#include "editor_audio/stats.h"
#include "system/workers.h"

namespace app {

using namespace stage;

namespace {

using EnginePtr = std::shared_ptr<AudioEngine>;

// Holds the program's only engine, or the reason why it couldn't start.
struct EngineSlot {
    std::mutex lock;
    std::optional<AudioAnswer<EnginePtr>> engine;
};

AudioAnswer<EnginePtr> ensure_engine(App& app) {
    app.state.manage(std::make_shared<EngineSlot>());
    const auto slot = app.state.find<EngineSlot>();
    std::lock_guard guard(slot->lock);
    if (!slot->engine) {
        slot->engine = start_audio_engine(sound_server(), [&app](const Channel& channel, std::string json) {
            app.events.send(channel, std::move(json));
        });
    }
    return *slot->engine;
}

EnginePtr running_engine(App& app) {
    const auto slot = app.state.find<EngineSlot>();
    if (!slot) return nullptr;
    std::lock_guard guard(slot->lock);
    return slot->engine && *slot->engine ? **slot->engine : nullptr;
}

Answer<AudioOpening> editor_audio_open(Caller& caller, ChannelId ticks) {
    const auto engine = ensure_engine(caller.app);
    if (!engine) return AudioOpening{.reason = engine.error()};
    return open_audio(**engine, caller.channel(ticks));
}

Answer<void> editor_audio_close(Caller& caller) {
    if (const auto engine = running_engine(caller.app)) close_audio(*engine);
    return {};
}

Answer<PlanReply> editor_audio_plan(Caller& caller, PlanSpec plan) {
    return play_plan(*TRY(ensure_engine(caller.app)), std::move(plan));
}

Answer<void> editor_audio_transport(Caller& caller, TransportSpec transport) {
    if (const auto engine = running_engine(caller.app)) play_transport(*engine, transport);
    return {};
}

Answer<void> editor_audio_volume(Caller& caller, double volume) {
    if (const auto engine = running_engine(caller.app)) set_audio_volume(*engine, volume);
    return {};
}

Answer<void> editor_audio_report(Caller& caller, JsonValue report) {
    if (const auto engine = running_engine(caller.app)) {
        std::lock_guard guard(engine->lock);
        std::swap(engine->state.report, report);
    }
    return {};
}

// Before a page opens a sound output of its own, since it would stand still until a silent server answers.
Answer<bool> sound_output_answers(Caller&) {
    return does_sound_server_answer();
}

Answer<JsonText> editor_audio_stats(Caller& caller) {
    return JsonText{audio_stats_text(caller.app)};
}

constexpr CommandRow rows[] = {
    row<editor_audio_open, "onTick">("editor_audio_open"),
    row<editor_audio_close>("editor_audio_close"),
    row<editor_audio_plan, "plan">("editor_audio_plan"),
    row<editor_audio_transport, "transport">("editor_audio_transport"),
    row<editor_audio_volume, "volume">("editor_audio_volume", Thread::Main),
    row<editor_audio_report, "report">("editor_audio_report", Thread::Main),
    row<editor_audio_stats>("editor_audio_stats"),
    row<sound_output_answers>("sound_output_answers"),
};

// The web view opens a sound output for each film that it shows. It would stand still until a silent server
// answers, but goes on without one. There is no sound then until the program is started again.
void leave_silent_server() {
    if (!does_sound_server_answer()) ::setenv("PULSE_SERVER", "unix:/dev/null", 1);
}

Result<void, std::string> start(App&) {
    leave_silent_server();
    return {};
}

void end_engine(App& app) {
    if (const auto engine = running_engine(app)) stop_audio(*engine);
}

// Stops the sound of a page that has closed, since the user no longer can.
void end_page(App& app, const std::string& window) {
    leave_silent_server();  // which may be why it ended
    const auto engine = running_engine(app);
    if (!engine) return;
    {
        std::lock_guard guard(engine->lock);
        if (!engine->state.ticks || engine->state.ticks->window != window) return;
    }
    run_on_worker([engine] { close_audio(*engine); });
}

}  // namespace

const std::span<const CommandRow> editor_audio_commands = rows;
const FolderLife editor_audio_life = {.start = start, .quitting = end_engine, .page_ended = end_page};

std::string audio_stats_text(App& app) {
    const auto engine = running_engine(app);
    return engine ? audio_stats_text(audio_engine_stats(*engine)) : "{\"mode\":\"idle\"}";
}

}  // namespace app
