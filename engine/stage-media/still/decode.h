// Decodes picture files.
#pragma once

#include <filesystem>

#include "stage-media/picture.h"
#include "stage-media/process.h"

namespace stage {

// Decodes any picture file, and returns it upright and in sRGB. The few formats that need ffmpeg use the
// given one, or the one on this machine if none is given.
MediaResult<DecodedImage> decode_image_file(const Ffmpeg& ffmpeg, const std::filesystem::path& file);

}  // namespace stage
