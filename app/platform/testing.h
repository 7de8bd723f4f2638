// For programs that test windows: scripts in their pages, real keys and a real pointer. Never on the main
// thread.
#pragma once

#include "command/command.h"

namespace app {

// The value of the text as JSON; a promise is waited for.
stage::Result<std::string, std::string> run_script(App& app, const std::string& window,
                                                   const std::string& text);

// "a", "Control+z", "Return"; several with blanks between them. Only on X11, through xdotool.
stage::Result<void, std::string> press_keys(App& app, const std::string& window, const std::string& keys);

struct PointerStep {
    double x = 0, y = 0;      // in the page
    std::string action = {};  // "down", "up", or none: it only moves there
};
stage::Result<void, std::string> move_pointer(App& app, const std::string& window,
                                              const std::vector<PointerStep>& steps);

// Notes from now on when a window has shown a new picture of a film. On the main thread, before it is shown.
void watch_pictures(App& app, const std::string& window);
// Those times since the last call, in milliseconds since 1970, as pages have them too.
std::vector<double> shown_pictures();

}  // namespace app
