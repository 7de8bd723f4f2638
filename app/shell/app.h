// Runs the whole program. main() and the programs for tests only differ in what they pass here.
#pragma once

#include "command/life.h"
#include "platform/platform.h"

namespace app {

// Loads one of the pages' own files, with its policy.
WebReply load_page_file(const std::string& path);

struct AppSetup {
    std::function<std::shared_ptr<Platform>()> make_platform;
    // Adds stand-ins to the application's state before anything starts.
    std::function<void(App&)> prepare = {};
    // Called on the main thread once the windows are open.
    std::function<void(App&)> started = {};
    std::string page = "/";  // where the main window begins
    std::function<WebReply(const std::string& path)> load = load_page_file;
    bool has_windows = true;
};

// Runs until somebody quits, and returns the process's exit code. End the process by `_Exit` with it: `exit`
// would clean up the GPU's driver while the drawing thread is still running, which crashes.
int app_run(AppSetup setup);

// All named commands, and the operations of the shell itself. Requests must be passed on the main thread, and
// are answered on any.
const CommandTable& app_commands();
const CommandTable& shell_operations();
void answer_operation(App& app, PageRequest request);

// The work of each folder when the program starts, quits and ends, and when a page ends: see command/life.h.
extern const std::span<const FolderLife* const> folder_lives;

// Adds the stage's tools to the program's state, for pages and agents.
void manage_stage_tools(App& app);

inline constexpr std::string_view product_name = "Mivex", app_version = "0.1.0";

}  // namespace app
