#pragma once

#include <functional>
#include <memory>

#include "platform/clipboard.h"

namespace app {

// `on_main` runs work on the thread of the windows.
std::shared_ptr<Clipboard> create_gtk_clipboard(std::function<void(std::function<void()>)> on_main);

}  // namespace app
