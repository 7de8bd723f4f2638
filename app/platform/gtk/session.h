// The end of the desktop's session.
#pragma once

#include <functional>

namespace app {

// Calls `quit` on the main thread when somebody logs out. The desktop then waits until the program has ended.
// Otherwise its windows would just be closed, and the program with them.
void follow_session(std::function<void()> quit);

}  // namespace app
