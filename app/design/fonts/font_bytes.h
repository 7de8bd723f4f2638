// Loads fonts in the form that the film's engine reads: a single face, not compressed.
#pragma once

#include "design/fonts/catalog.h"
#include "design/store/error.h"

namespace app {

// Returns that face as a font of its own, or nothing if the file doesn't have it.
std::optional<std::string> extract_collection_face(std::string_view file, uint32_t index);
// Unpacks web fonts and returns other fonts unchanged.
DesignResult<std::string> to_sfnt(std::string file);
bool is_font_file(std::string_view bytes);  // packed or not

DesignResult<std::string> read_font_file(const FontCatalogEntry& font);

// A font, named by the page in one of two ways.
struct FontSource {
    std::optional<std::string> font_id;  // ID in the catalogue
    std::optional<std::string> bundled;  // path among the pages' fonts (page_fonts.h)
};
struct LoadedFont {
    std::string file_name, bytes;  // unpacked
    uint32_t index = 0;            // the requested face
};
// Returns only the requested face of a collection, unless `whole` is set.
DesignResult<LoadedFont> load_font(const FontSource& source, bool whole = false);

// `names` says by what the page should name a font.
DesignError unknown_font_error(std::string_view names);

}  // namespace app
