/*
 * Ends the program in steps, and keeps the main window alive until then. quit() may first warn and
 * return; request_exit() tells the pages and starts a thread that shuts down the folders. The last
 * step, leave(), is reached from finish_exit() or from that thread when time is up, whichever
 * comes first. Atomic flags in Lifecycle keep these steps from running twice or in the wrong
 * order.
 */
#include "shell/lifecycle.h"

#include <ranges>
#include <thread>

#include "shell/app.h"
#include "shell/instance.h"
#include "stage_session/recovery.h"

namespace app {

using namespace std::chrono_literals;

namespace {

// Goes from the last folder to the first, because each still uses those before it.
void for_each_folder(App& app, void (*FolderLife::*part)(App&)) {
    for (const FolderLife* folder : std::views::reverse(folder_lives)) {
        // A folder may leave out any part, which is then null.
        if (folder->*part) (folder->*part)(app);
    }
}

// Runs once, either when the page is ready or when time is up. A page that hangs saves nothing.
void leave(App& app) {
    Lifecycle& life = *app.state.find<Lifecycle>();
    if (life.app_quitting.exchange(true)) return;
    // The page may be ready before the folders are. Their `end` must not run while `quitting` is
    // still at work on the other thread.
    life.folders_quit.wait(false);
    for_each_folder(app, &FolderLife::end);
    app.state.find<Platform>()->exit(0);
}

}  // namespace

void quit(App& app) {
    const auto life = app.state.find<Lifecycle>();
    const auto exports = [&](const FolderLife* folder) { return folder->exports && folder->exports(app); };
    const auto now = std::chrono::steady_clock::now();
    // The time is only renewed while something is being exported. A second request within 10 s
    // passes on to the check for unsaved changes; a later one warns again.
    if (std::ranges::any_of(folder_lives, exports) && now - std::exchange(life->warned_of_exports, now) > 10s)
        return app.events.emit("app://exporting", "null");
    const auto session = app.state.find<StageSession>();
    const uint64_t revision = session->snapshot()->revision;
    const auto kept = try_recovery_copy(*session);
    // If the copy fails at revision 7, the first request warns and the second quits. After an edit
    // to revision 8 it warns once more.
    if (kept || std::exchange(life->warned, revision) == revision) return request_exit(app);
    app.events.emit("app://unsaved", stage::json_text(kept.error()));
}

void request_exit(App& app) {
    const auto life = app.state.find<Lifecycle>();
    if (life->quit_requested.exchange(true)) return;
    make_way();
    app.events.emit("app://quitting", "null");
    std::thread([life, &app] {
        // Taken before the folders quit, so their time counts towards the patience and isn't added
        // to it.
        const auto end = std::chrono::steady_clock::now() + life->patience;
        for_each_folder(app, &FolderLife::quitting);
        life->folders_quit = true;
        life->folders_quit.notify_all();
        std::this_thread::sleep_until(end);
        leave(app);
    }).detach();
}

void finish_exit(App& app) {
    // A page that reports too early can't end the program by itself.
    if (app.state.find<Lifecycle>()->quit_requested) leave(app);
}

bool may_close(App& app, const std::string& window) {
    if (window != "main") return true;
    const auto platform = app.state.find<Platform>();
    const auto state = platform->window_state(window);
    // If the state can't be read, the window stays as it is and the page is told nothing.
    if (!state) return false;
    app.events.emit_to(window, "app://hidden", "null");
    if (!state->fullscreen) return platform->act_on_window(window, WindowAction::Hide), false;
    platform->act_on_window(window, WindowAction::LeaveFullscreen);
    // If hidden immediately, it would return in full screen.
    std::thread([platform, window] {
        // Waits on a thread of its own so that the main thread can carry out the change meanwhile.
        // The platform and the name are captured by value, since this function has returned by
        // then.
        std::this_thread::sleep_for(900ms);
        platform->on_main([platform, window] { platform->act_on_window(window, WindowAction::Hide); });
    }).detach();
    return false;
}

void tell_of_closed(App& app, const std::string& window) {
    if (window == "agent-chat") app.events.emit_to("main", "agent:detached-closed", "null");
}

void reopen(App& app, const std::string& permission) {
    const auto platform = app.state.find<Platform>();
    if (!platform) return;  // just started; its window will open soon
    platform->on_main([platform, permission] {
        // The permission has to be there before the window asks for focus.
        platform->permit_focus(permission);
        for (auto action : {WindowAction::Show, WindowAction::Focus}) platform->act_on_window("main", action);
    });
}

}  // namespace app
