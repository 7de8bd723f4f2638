// Bytes as text, in the standard alphabet with padding.
#pragma once

#include <string>
#include <string_view>

namespace stage {

std::string base64_text(std::string_view bytes);

}  // namespace stage
