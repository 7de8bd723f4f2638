// Pictures decoded from media files: 8-bit sRGB with straight alpha, rows from the top, no padding.
#pragma once

#include <cstdint>
#include <memory>
#include <span>
#include <vector>

#include "stage-core/pixels.h"
#include "stage-media/error.h"

namespace stage {

using Pixels = std::vector<uint8_t>;

// A still picture.
struct DecodedImage {
    Pixels pixels;
    uint32_t width = 0, height = 0;
    PixelRepresentation representation = PixelRepresentation::SrgbStraight8;
};

// A picture of a video, shown from `start` to `end` (in seconds of the video). It shares its pixels with the
// decoder's cache.
struct DecodedFrame {
    std::shared_ptr<const Pixels> pixels;
    uint64_t number = 0;
    double start = 0, end = 0;
    uint32_t width = 0, height = 0;
    PixelRepresentation representation = PixelRepresentation::SrgbStraight8;
};

// Checks that a decoded picture may have this size: each side is at least 1, and the limits of stage-core
// apply.
MediaResult<FrameSize> check_image_size(uint32_t width, uint32_t height);

void unpremultiply_rgba8(std::span<uint8_t> pixels);

}  // namespace stage
