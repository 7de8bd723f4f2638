// Converts animated WebP pictures, which ffmpeg can't read, to animated PNGs, which it can.
#pragma once

#include <filesystem>
#include <string>

#include "stage-media/error.h"

namespace stage {

bool is_webp_animation(const std::filesystem::path& file);
MediaResult<std::string> unpack_webp_animation(const std::filesystem::path& file);

}  // namespace stage
