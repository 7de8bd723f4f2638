#pragma once

#include <glib-object.h>

#include <functional>
#include <memory>

#include "platform/clipboard.h"

namespace app {

// `on_main` runs work on the thread of the windows.
std::shared_ptr<Clipboard> create_gtk_clipboard(std::function<void(std::function<void()>)> on_main);

// Returns the local files of a GDK_TYPE_FILE_LIST, which is how GTK hands over copied and dropped files.
std::vector<std::filesystem::path> paths_of(const GValue* value);

}  // namespace app
