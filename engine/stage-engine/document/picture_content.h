// Decoded pixels as the content of a layer.
#pragma once

#include "stage-engine/scene/node.h"
#include "stage-media/picture.h"

namespace stage {

// If nothing is transparent, layers below don't have to be drawn. So pixels are searched for transparency if
// `may_be_clear`.
ContentPtr make_picture_content(std::shared_ptr<const Pixels> pixels, FrameSize size, bool may_be_clear);
// For a picture from a file, which can be read again.
ContentPtr make_still_content(std::shared_ptr<const Pixels> pixels, FrameSize size, PictureReader read_again);

}  // namespace stage
