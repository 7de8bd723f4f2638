// Fonts as the film's engine reads them: one face, not packed.
#pragma once

#include "design/fonts/catalog.h"
#include "design/store/error.h"

namespace app {

// A font of its own with the tables of that face; nothing when the file has no such face.
std::optional<std::string> extract_collection_face(std::string_view file, uint32_t index);
// Unpacks web fonts; others stay as they are.
DesignResult<std::string> to_sfnt(std::string file);
bool is_font_file(std::string_view bytes);  // packed or not

DesignResult<std::string> read_font_file(const FontCatalogEntry& font);

// A font that the page names in one of two ways.
struct FontSource {
    std::optional<std::string> font_id;  // of the catalogue
    std::optional<std::string> bundled;  // one of the pages (page_fonts.h)
};
struct LoadedFont {
    std::string file_name, bytes;  // unpacked
    uint32_t index = 0;            // the face that was meant
};
// Of a collection only that face, unless `whole` is asked for.
DesignResult<LoadedFont> load_font(const FontSource& source, bool whole = false);

// `names` tells what the list has to name a font by.
DesignError unknown_font_error(std::string_view names);

}  // namespace app
