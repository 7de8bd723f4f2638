#pragma once

#include <cstdint>
#include <string_view>

#include "stage-core/frame_time.h"
#include "stage-media/error.h"

namespace stage {

// Checks that a finished GIF contains every frame, each with the right duration.
MediaResult<void> check_gif(std::string_view file, uint64_t frames, FpsParts fps);

}  // namespace stage
