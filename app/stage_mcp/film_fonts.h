// The fonts of the open film, and which characters they lack.
#pragma once

#include <filesystem>
#include <string>

#include "stage-engine/fonts.h"

namespace app {

// Keeps the last film's fonts, because registering one takes longer than most questions about it.
stage::Result<stage::DocumentFontsPtr, stage::EngineError> film_fonts(
    const std::vector<stage::DocFont>& fonts, const std::filesystem::path& folder);

// Returns the characters of a text that none of the fonts has. A single one would stop the film from being
// drawn.
std::string missing_letters(const stage::DocumentFonts& fonts, std::string_view text);

}  // namespace app
