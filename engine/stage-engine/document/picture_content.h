// Decoded pixels as the content of a layer.
#pragma once

#include "stage-engine/scene/node.h"
#include "stage-media/picture.h"

namespace stage {

// Without transparency, what lies below needn't be drawn: pixels that may be clear are looked at.
ContentPtr make_picture_content(std::shared_ptr<const Pixels> pixels, FrameSize size, bool may_be_clear);
// Of a file from which it can be read again.
ContentPtr make_still_content(std::shared_ptr<const Pixels> pixels, FrameSize size, PictureReader read_again);

}  // namespace stage
