// Reduces large pictures to about the size at which they are shown.
#pragma once

#include <span>

#include "stage-gpu/picture.h"

namespace stage {

// The size at which to keep a picture that is shown reduced by this factor. It is large enough that nobody
// sees a difference, and stays the same for a while as the picture grows or shrinks. Returns nothing if the
// picture should keep its own size.
std::optional<FrameSize> size_to_keep(FrameSize size, double times_smaller);

// Converts from straight 8-bit sRGB to the working space.
PixelBytes reduce_picture(const uint8_t* from, FrameSize size, FrameSize wanted, bool gamma);

}  // namespace stage
