// Encodes picture files.
#pragma once

#include <cstdint>
#include <span>
#include <string>

#include "base/result.h"
#include "stage-core/pixels.h"

namespace stage {

// Expects 8-bit RGBA with straight alpha. The error is the encoder's text.
Result<std::string, std::string> encode_png(FrameSize size, std::span<const uint8_t> pixels);

// Appends a baseline JPEG to `out`, which may already contain a header. Expects 8-bit RGBA and drops the
// alpha. The quality is limited to 1 to 100.
Result<void, std::string> append_jpeg(std::string& out, FrameSize size, std::span<const uint8_t> pixels,
                                      int quality);

// Expects 8-bit RGBA with straight alpha and at most 16383 pixels per side. The quality is limited as above.
Result<std::string, std::string> encode_webp(FrameSize size, std::span<const uint8_t> pixels, int quality);

}  // namespace stage
