#pragma once

#include <cstdint>
#include <string_view>

#include "stage-core/frame_time.h"
#include "stage-media/error.h"

namespace stage {

// Walks through a finished GIF: every frame has to be there, shown for its time.
MediaResult<void> check_gif(std::string_view file, uint64_t frames, FpsParts fps);

}  // namespace stage
