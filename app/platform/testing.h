// What tests do with a real window: scripts in its page, and input as a person gives it.
#pragma once

#include "platform/platform.h"

namespace app {

// The value of a script in a window's page, as JSON; promises are awaited. Not on the main thread.
stage::Result<std::string, std::string> run_script(App& app, const std::string& window,
                                                   const std::string& text);

// "Control+z", "a", "Shift+F3"
stage::Result<void, std::string> press_keys(App& app, const std::string& window, const std::string& keys);

struct PointerStep {
    double x = 0, y = 0;      // in the page
    std::string action = {};  // "down" or "up" after moving there
};
stage::Result<void, std::string> move_pointer(App& app, const std::string& window,
                                              const std::vector<PointerStep>& steps);

}  // namespace app
