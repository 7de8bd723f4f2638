// Bytes as text, in the standard alphabet with padding.
#pragma once

#include <string>
#include <string_view>

#include "base/result.h"

namespace stage {

std::string base64_text(std::string_view bytes);
// Only what `base64_text` writes: nothing between the letters, and all of the padding.
Result<std::string, std::string> base64_bytes(std::string_view text);

}  // namespace stage
