// Applies a Gaussian blur to a drawn group.
#pragma once

#include "stage-paint/raster/fill.h"

namespace stage::raster {

// How far a blur reaches, in whole pixels.
int32_t blur_reach(float sigma);

// Pictures with 16 bits per channel, kept from one blur to the next.
struct BlurMemory {
    std::vector<std::vector<uint16_t>> pictures;
};

// Writes the blurred source to all pixels of `target`. The source is transparent outside its box.
void blur_canvas(const Canvas& source, const Canvas& target, float sigma, BlurMemory& memory);

}  // namespace stage::raster
