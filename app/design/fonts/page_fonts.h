// Loads the fonts that come with the program, as files of its pages.
#pragma once

#include <memory>

#include "design/store/error.h"

namespace app {

// `path` is like google-fonts/anton-400.woff2. Web fonts are still packed.
DesignResult<std::string> load_bundled_font(const std::string& path);
// Returns the font unpacked. The most recent ones are kept in memory.
DesignResult<std::shared_ptr<const std::string>> load_page_font(const std::string& path);

// Returns a font with only what `text` needs.
DesignResult<std::string> cut_font(std::string_view font, std::string_view text);

}  // namespace app
