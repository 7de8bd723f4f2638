#pragma once

#include <filesystem>

#include "stage-media/picture.h"
#include "stage-media/process.h"

namespace stage {

MediaResult<DecodedImage> decode_heic_file(const std::filesystem::path& file);
MediaResult<DecodedImage> decode_avif_file(const Ffmpeg& ffmpeg, const std::filesystem::path& file);

// Decodes formats that only ffmpeg can read. `format` is ffmpeg's name for the format.
MediaResult<DecodedImage> decode_still_with_ffmpeg(const Ffmpeg& ffmpeg, const std::filesystem::path& file,
                                                   std::string_view format);

}  // namespace stage
