// The font that the program provides for films without fonts.
#pragma once

#include <filesystem>
#include <string_view>

#include "stage_session/session.h"

namespace app {

inline constexpr std::string_view default_font_family = "Pretendard";

// Copies the font and its licence into the folder of films if necessary. Returns its path for documents.
stage::Result<std::string, std::string> install_default_font(const std::filesystem::path& projects);
// If a film without fonts gets its first text, this adds a font.
ToolResult<void> bring_font(const StageSession& session, stage::Request& batch);

}  // namespace app
