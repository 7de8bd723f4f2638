// Pixels to picture files.
#pragma once

#include <cstdint>
#include <span>
#include <string>

#include "base/result.h"
#include "stage-core/pixels.h"

namespace stage {

// 8-bit RGBA with straight alpha. The error is the encoder's text.
Result<std::string, std::string> encode_png(FrameSize size, std::span<const uint8_t> pixels);

// 8-bit RGBA, whose alpha is dropped; quality 1 to 100, others count as the nearest. A baseline JPEG is
// appended to `out`, which may already hold a header.
Result<void, std::string> append_jpeg(std::string& out, FrameSize size, std::span<const uint8_t> pixels,
                                      int quality);

// 8-bit RGBA with straight alpha; quality as above. At most 16383 pixels a side.
Result<std::string, std::string> encode_webp(FrameSize size, std::span<const uint8_t> pixels, int quality);

}  // namespace stage
