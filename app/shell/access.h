// Which of the shell's own operations pages may ask for.
#pragma once

#include <string_view>

namespace app {

// One of the windows with our pages.
bool has_shell_access(std::string_view window);
// Granted, whether this system offers it or not.
bool is_granted(std::string_view operation);

}  // namespace app
