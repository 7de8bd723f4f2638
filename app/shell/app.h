// The whole program. main() and the programs for tests differ only in what they give here.
#pragma once

#include "command/life.h"
#include "platform/platform.h"

namespace app {

// What a page loads: its own files with their policy.
WebReply load_page_file(const std::string& path);

struct AppSetup {
    std::function<std::shared_ptr<Platform>()> make_platform;
    // Puts stand-ins into the application's state, before anything is started.
    std::function<void(App&)> prepare = {};
    // On the main thread, once the windows are open.
    std::function<void(App&)> started = {};
    std::string page = "/";  // that the main window opens with
    std::function<WebReply(const std::string& path)> load = load_page_file;
    bool has_windows = true;
};

// Runs until somebody quits; gives the process's exit code. Leave by `_Exit` with it: `exit` would clean up
// the GPU's driver beside the running drawing thread, which crashes.
int app_run(AppSetup setup);

// All named commands, and the operations of the shell itself. Both answer on any thread, and are handed over
// on the main one.
const CommandTable& app_commands();
const CommandTable& shell_operations();
void answer_operation(App& app, PageRequest request);

// What each folder does when the program starts, quits and ends, and when a page does: command/life.h.
extern const std::span<const FolderLife* const> folder_lives;

// Puts the stage's tools into the program's state, for pages and agents.
void manage_stage_tools(App& app);

inline constexpr std::string_view product_name = "Mivex", app_version = "0.1.0";

}  // namespace app
