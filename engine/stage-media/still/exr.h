#pragma once

#include <span>

#include "stage-media/picture.h"

namespace stage {

// Linear light with associated alpha, four fractions a pixel, to what sRGB can show.
MediaResult<DecodedImage> convert_exr_image(std::span<const float> pixels, uint32_t width, uint32_t height);

}  // namespace stage
