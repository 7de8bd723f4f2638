// Decides which of the shell's own operations pages may use.
#pragma once

#include <string_view>

namespace app {

// Whether this is one of the windows with our pages.
bool has_shell_access(std::string_view window);
// Whether pages may use the operation. This system may still not offer it.
bool is_granted(std::string_view operation);

}  // namespace app
