// The finished picture in 8 bits.
#pragma once

#include "stage-gpu/canvas/compositor.h"

namespace stage {

// From the working format to sRGB with straight or premultiplied alpha. `dither` adds noise of one step, the
// same for all channels and in every frame of one seed.
Result<Picture, GpuResourceError> encode_output_texture(const Compositor& compositor, const Picture& source,
                                                        bool straight, bool dither, uint32_t seed);

}  // namespace stage
