// How the program ends: pages get up to 2 s to save what must be saved.
#pragma once

#include <atomic>

#include "platform/platform.h"

namespace app {

struct Lifecycle {
    std::atomic<bool> quit_requested = false;
    std::atomic<bool> folders_quit = false;  // their queues are closed, their programs ended
    std::atomic<bool> app_quitting = false;  // no page is waited for any more
    std::chrono::milliseconds patience = std::chrono::seconds(2);
    std::optional<uint64_t> warned = {};  // the revision of the film that couldn't be kept
};

// On the main thread. When the film's unsaved changes can't be kept, the page says so and the program stays;
// who then asks again means it.
void quit(App& app);
// From any thread.
void request_exit(App& app);
// The main page has saved what it must.
void finish_exit(App& app);

// The main window is only hidden, by the windows' own way to close.
bool may_close(App& app, const std::string& window);
void tell_of_closed(App& app, const std::string& window);
// Brings the main window back, when the program is started once more.
void reopen(App& app);

}  // namespace app
