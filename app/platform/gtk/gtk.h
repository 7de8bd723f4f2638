// Windows of GTK with pages in WebKit. Nothing of either leaves this folder.
#pragma once

#include "platform/platform.h"

namespace app {

// None when there is no display.
std::shared_ptr<Platform> create_gtk_platform();

}  // namespace app
