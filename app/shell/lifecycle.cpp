#include "shell/lifecycle.h"

#include <cstdio>
#include <thread>

#include "agents/command.h"
#include "agents/run_registry.h"
#include "design/film/commands.h"
#include "stage_session/recovery.h"
#include "stage_studio/render_queue.h"

namespace app {

using namespace std::chrono_literals;

namespace {

// Their programs would outlive this one.
void stop_agents(App& app) {
    end_agents();
    if (const auto runs = app.state.find<AgentRunRegistry>()) runs->stop_agent_runs();
}

// Once, whoever comes first: the page that is ready, or the clock. A page that hangs has saved nothing.
void leave(App& app) {
    if (app.state.find<Lifecycle>()->app_quitting.exchange(true)) return;
    if (const auto session = app.state.find<StageSession>()) {
        const auto saved = save_recovery_copy(*session);
        if (!saved) std::fprintf(stderr, "%s\n", saved.error().c_str());
    }
    stop_agents(app);
    app.state.find<Platform>()->exit(0);
}

}  // namespace

void quit(App& app) {
    const auto life = app.state.find<Lifecycle>();
    const auto session = app.state.find<StageSession>();
    const uint64_t revision = session->snapshot()->revision;
    const auto kept = try_recovery_copy(*session);
    if (kept || std::exchange(life->warned, revision) == revision) return request_exit(app);
    app.events.emit("app://unsaved", stage::json_text(kept.error()));
}

void request_exit(App& app) {
    const auto life = app.state.find<Lifecycle>();
    if (life->quit_requested.exchange(true)) return;
    app.events.emit("app://quitting", "null");
    render_queue(app)->cancel_all();  // their files go while the pages finish
    cancel_pushed_films();
    std::thread([life, &app] {
        const auto end = std::chrono::steady_clock::now() + life->patience;
        stop_agents(app);
        std::this_thread::sleep_until(end);
        leave(app);
    }).detach();
}

void finish_exit(App& app) {
    if (app.state.find<Lifecycle>()->quit_requested) leave(app);
}

bool may_close(App& app, const std::string& window) {
    if (window != "main") return true;
    const auto platform = app.state.find<Platform>();
    const auto state = platform->window_state(window);
    if (!state) return false;
    if (!state->fullscreen) return platform->act_on_window(window, WindowAction::Hide), false;
    platform->act_on_window(window, WindowAction::LeaveFullscreen);
    // Hidden at once, it would come back in full screen.
    std::thread([platform, window] {
        std::this_thread::sleep_for(900ms);
        platform->on_main([platform, window] { platform->act_on_window(window, WindowAction::Hide); });
    }).detach();
    return false;
}

void tell_of_closed(App& app, const std::string& window) {
    if (window == "agent-chat") app.events.emit_to("main", "agent:detached-closed", "null");
}

void reopen(App& app) {
    const auto platform = app.state.find<Platform>();
    platform->on_main([platform] {
        for (auto action : {WindowAction::Show, WindowAction::Focus}) platform->act_on_window("main", action);
    });
}

}  // namespace app
