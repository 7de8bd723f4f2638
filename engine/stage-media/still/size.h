// How large a picture is, without decoding it.
#pragma once

#include <optional>
#include <string_view>

#include "stage-core/pixels.h"

namespace stage {

// Of a PNG, JPEG, WebP or BMP file, as it is stored: what turns or scales it when shown isn't looked at. In a
// JPEG the size stands behind its notes and small pictures, so `file` should be more than its first
// kilobytes.
std::optional<FrameSize> read_picture_size(std::string_view file);

}  // namespace stage
