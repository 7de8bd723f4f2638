// Picture files to pixels.
#pragma once

#include <filesystem>

#include "stage-media/picture.h"
#include "stage-media/process.h"

namespace stage {

// Any picture file, upright and in sRGB, whatever its format, orientation and colour profile. The
// few that ffmpeg has to read are read by the one that this machine has, unless one is given.
MediaResult<DecodedImage> decode_image_file(const Ffmpeg& ffmpeg, const std::filesystem::path& file);

}  // namespace stage
