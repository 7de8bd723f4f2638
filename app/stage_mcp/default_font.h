// The font that the program brings for films that have none.
#pragma once

#include <filesystem>
#include <string_view>

#include "base/result.h"

namespace app {

inline constexpr std::string_view default_font_family = "Pretendard";

// Puts it with its licence into the folder of films, unless it is there. Gives its path for documents.
stage::Result<std::string, std::string> install_default_font(const std::filesystem::path& projects);

}  // namespace app
