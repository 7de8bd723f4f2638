// Large pictures in about the size in which they are shown.
#pragma once

#include <span>

#include "stage-gpu/picture.h"

namespace stage {

// The size in which a picture is kept that is shown so many times smaller than it is: large enough that
// nobody sees the difference, and the same for a while as it grows or shrinks. None: its own.
std::optional<FrameSize> size_to_keep(FrameSize size, double times_smaller);

// From straight 8-bit sRGB into the working space.
PixelBytes reduce_picture(const uint8_t* from, FrameSize size, FrameSize wanted, bool gamma);

}  // namespace stage
