// The fonts of the open film, and the letters that they lack.
#pragma once

#include <filesystem>
#include <string>

#include "stage-engine/fonts.h"

namespace app {

// Registering a font costs more than most questions about it: the last film's stay at hand.
stage::Result<stage::DocumentFontsPtr, stage::EngineError> film_fonts(
    const std::vector<stage::DocFont>& fonts, const std::filesystem::path& folder);

// Which characters of a text none of them has. One of them would stop the film's picture.
std::string missing_letters(const stage::DocumentFonts& fonts, std::string_view text);

}  // namespace app
