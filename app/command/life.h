// Where a folder does its own work in the life of the program. It exports one row beside what does the work,
// and shell/table.cpp lists it:
//
//     const FolderLife agents_life = {.start = start_agents, .quitting = stop_agents};
//
// The list has the folders' own order, in which each uses only those above it. They start from first to last
// and quit from last to first: so queues are closed before the agents and programs are ended that they would
// start anew.
#pragma once

#include "command/command.h"

namespace app {

struct FolderLife {
    // Before there are windows, and before any agent asks for something. An error ends the program.
    stage::Result<void, std::string> (*start)(App&) = nullptr;
    // Somebody wants to quit: the folder takes no more work and ends its programs, within a second, while the
    // pages still save. Once, on a thread of its own.
    void (*quitting)(App&) = nullptr;
    // All have quit and no page is waited for any more: the last chance to keep something.
    void (*end)(App&) = nullptr;
    // The process of a window's page has ended; the page is loaded again. On the main thread.
    void (*page_ended)(App&, const std::string& window) = nullptr;
};

}  // namespace app
