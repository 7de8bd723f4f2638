// Windows open in the size in which they were left.
#pragma once

#include "platform/platform.h"

namespace app {

void restore_size(WindowSettings& settings);
void save_sizes(const Platform& platform);

}  // namespace app
