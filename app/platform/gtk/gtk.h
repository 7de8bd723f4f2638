// Creates windows with GTK and shows pages with WebKit. Neither library may be used outside this folder.
#pragma once

#include "platform/platform.h"

namespace app {

// Returns null if there is no display.
std::shared_ptr<Platform> create_gtk_platform();

}  // namespace app
