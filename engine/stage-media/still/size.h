// Reads the size of a picture without decoding it.
#pragma once

#include <optional>
#include <string_view>

#include "stage-core/pixels.h"

namespace stage {

// Reads the size stored in a PNG, JPEG, WebP or BMP file, and ignores any rotation or scaling for display. In
// a JPEG, the size comes after the metadata and thumbnails, so `file` should contain more than the first few
// kilobytes.
std::optional<FrameSize> read_picture_size(std::string_view file);

}  // namespace stage
