// Opens the main window with its last size and colours.
#pragma once

#include "platform/platform.h"

namespace app {

void restore_window(Platform& platform, WindowSettings& main);
void save_window(const Platform& platform);

}  // namespace app
