// Pictures of another size.
#pragma once

#include "stage-core/pixels.h"

namespace stage {

// By a triangle filter that is as wide as two pixels of the smaller picture. Both are 8-bit RGBA with rows
// that follow each other. With straight alpha, clear pixels don't colour their neighbours.
void resize_picture(const uint8_t* from, FrameSize size, uint8_t* to, FrameSize wanted, bool straight_alpha);

}  // namespace stage
