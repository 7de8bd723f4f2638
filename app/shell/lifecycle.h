// Ends the program. Pages get up to 2 s to save their work.
#pragma once

#include <atomic>

#include "platform/platform.h"

namespace app {

struct Lifecycle {
    std::atomic<bool> quit_requested = false;
    std::atomic<bool> folders_quit = false;  // all queues are closed and all child processes have ended
    std::atomic<bool> app_quitting = false;  // pages are not waited for any more
    std::chrono::milliseconds patience = std::chrono::seconds(2);
    std::optional<uint64_t> warned = {};  // the revision of the film that couldn't be saved
    std::chrono::steady_clock::time_point warned_of_exports = {};
};

// Call it on the main thread. If films are being exported, or the open film's unsaved changes can't be saved,
// the page says so and the program keeps running; a second request quits anyway.
void quit(App& app);
// May be called from any thread.
void request_exit(App& app);
// The main page has saved everything.
void finish_exit(App& app);

// Returns false for the main window, which is hidden instead of closed.
bool may_close(App& app, const std::string& window);
void tell_of_closed(App& app, const std::string& window);
// Shows the main window again when the program is started a second time; see become_only_instance().
void reopen(App& app, const std::string& permission);

}  // namespace app
