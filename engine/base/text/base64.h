// Converts bytes to text and back, with the standard alphabet and padding.
#pragma once

#include <string>
#include <string_view>

#include "base/result.h"

namespace stage {

std::string base64_text(std::string_view bytes);
// Accepts only what `base64_text` writes: nothing between the letters, and complete padding.
Result<std::string, std::string> base64_bytes(std::string_view text);

}  // namespace stage
