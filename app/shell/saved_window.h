// The main window opens as it was left: its size and its colours.
#pragma once

#include "platform/platform.h"

namespace app {

void restore_window(Platform& platform, WindowSettings& main);
void save_window(const Platform& platform);

}  // namespace app
