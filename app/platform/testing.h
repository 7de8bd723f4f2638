// For programs that test windows: runs scripts in their pages, and uses the real keyboard and pointer. Never
// call this on the main thread.
#pragma once

#include <filesystem>

#include "command/command.h"

namespace app {

// Returns the script's value as JSON. Waits for promises.
stage::Result<std::string, std::string> run_script(App& app, const std::string& window,
                                                   const std::string& text);

// Takes keys such as "a", "Control+z" and "Return", separated by blanks. Uses xdotool, so it only works on
// X11.
stage::Result<void, std::string> press_keys(App& app, const std::string& window, const std::string& keys);

struct PointerStep {
    double x = 0, y = 0;      // position in the page
    std::string action = {};  // "down", "up", or empty to only move there
};
stage::Result<void, std::string> move_pointer(App& app, const std::string& window,
                                              const std::vector<PointerStep>& steps);

// Copies files, as a file manager does.
stage::Result<void, std::string> copy_files(App& app, const std::vector<std::filesystem::path>& files);

// Tells the window what Wayland tells one whose monitor was unplugged.
stage::Result<void, std::string> lose_monitor(App& app, const std::string& window);

// Starts to record when a window shows a new picture of a film. Call it on the main thread, before the window
// is shown.
void watch_pictures(App& app, const std::string& window);
// Returns those times since the last call, in milliseconds since 1970, like the pages' own clock.
std::vector<double> shown_pictures();

}  // namespace app
