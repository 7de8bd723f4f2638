// Changes the size of pictures.
#pragma once

#include "stage-core/pixels.h"

namespace stage {

// Uses a triangle filter that is two pixels of the smaller picture wide. Both pictures are 8-bit RGBA without
// padding. With `straight_alpha`, transparent pixels don't affect the colours of their neighbours.
void resize_picture(const uint8_t* from, FrameSize size, uint8_t* to, FrameSize wanted, bool straight_alpha);

}  // namespace stage
