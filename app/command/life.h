// Lets a folder do its own work when the program starts and ends. The folder exports one row next to the code
// that does the work, and shell/table.cpp lists it:
//
//     const FolderLife agents_life = {.start = start_agents, .quitting = stop_agents};
//
// The list is in the order of the folders, so each only uses those before it. They start from first to last
// and quit from last to first. Queues are therefore closed before the agents and programs that they would
// otherwise start again.
#pragma once

#include "command/command.h"

namespace app {

struct FolderLife {
    // Runs before there are windows and before agents can ask for anything. An error ends the program.
    stage::Result<void, std::string> (*start)(App&) = nullptr;
    // Whether it makes a film that quitting would throw away.
    bool (*exports)(App&) = nullptr;
    // The user wants to quit: stop taking work and end all child processes within a second, while the pages
    // still save. Called once, on a thread of its own.
    void (*quitting)(App&) = nullptr;
    // Everything has quit and no page is waited for: the last chance to save something.
    void (*end)(App&) = nullptr;
    // The process of a window's page has ended, and the page will be loaded again. Called on the main thread.
    void (*page_ended)(App&, const std::string& window) = nullptr;
};

}  // namespace app
