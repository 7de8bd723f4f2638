#pragma once

#include <span>

#include "stage-media/picture.h"

namespace stage {

// Converts linear light with premultiplied alpha to sRGB. Each pixel has four floats.
MediaResult<DecodedImage> convert_exr_image(std::span<const float> pixels, uint32_t width, uint32_t height);

}  // namespace stage
