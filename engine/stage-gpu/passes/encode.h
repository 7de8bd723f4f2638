// Converts the finished picture to 8 bits.
#pragma once

#include "stage-gpu/canvas/compositor.h"

namespace stage {

// Converts from the working format to sRGB with straight or premultiplied alpha. `dither` adds noise of one
// step, which is the same in all channels and in every frame with the same seed.
Result<Picture, GpuResourceError> encode_output_texture(const Compositor& compositor, const Picture& source,
                                                        bool straight, bool dither, uint32_t seed);

}  // namespace stage
