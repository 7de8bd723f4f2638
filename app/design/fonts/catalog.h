// All installed fonts that texts of a design can use.
#pragma once

#include <filesystem>
#include <memory>
#include <optional>
#include <string>
#include <unordered_map>
#include <vector>

#include "base/lists/name_map.h"

namespace app {

struct CatalogAxis {
    std::string tag;
    std::optional<std::string> name;
    float min = 0, max = 0, initial = 0;
    bool hidden = false;
    bool operator==(const CatalogAxis&) const = default;
};
struct CatalogInstance {
    std::string name;
    stage::NameMap<float> coordinates;  // by axis
    std::optional<std::string> postscript_name;
    bool operator==(const CatalogInstance&) const = default;
};

// One face of a file.
struct FontCatalogEntry {
    std::string id;  // doesn't change while the file keeps its path
    std::string family;
    std::optional<std::string> localized_family;  // the Korean name, if it differs
    std::string style;
    float weight = 400;
    bool italic = false;  // or oblique
    std::string slant = "normal";
    float stretch = 1;  // the width, where 1 is normal
    std::vector<CatalogAxis> axes;
    std::vector<CatalogInstance> instances;
    std::string path;
    uint32_t index = 0;
    std::optional<std::string> postscript_name;
    bool color = false;
};

struct FontCatalog {
    std::vector<FontCatalogEntry> entries;  // sorted by family, then by style
    std::unordered_map<std::string, size_t> by_id;
};
using FontCatalogPtr = std::shared_ptr<const FontCatalog>;

// Built on the first call, and again when fonts were added or removed.
FontCatalogPtr font_catalog(bool refresh = false);
// Finds a font by its ID, or the first face of the file with that path.
const FontCatalogEntry* find_catalog_font(const FontCatalog& catalog, const std::string& key);

// Returns each name once, sorted without regard to case.
std::vector<std::string> font_families(const FontCatalog& catalog);

FontCatalog build_font_catalog(const std::vector<std::filesystem::path>& files);
// Finds the fonts in a folder and in the folders below it, down to a reasonable depth.
void find_font_files(const std::filesystem::path& folder, std::vector<std::filesystem::path>& files);
// Returns the faces of a file, or none if it can't be read.
std::vector<FontCatalogEntry> read_font_file_faces(const std::filesystem::path& path);

}  // namespace app
