// All fonts of this machine that texts of a design can be set in.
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
    std::string id;  // the same as long as the file keeps its path
    std::string family;
    std::optional<std::string> localized_family;  // the Korean one, where it is another
    std::string style;
    float weight = 400;
    bool italic = false;  // or oblique
    std::string slant = "normal";
    float stretch = 1;  // the width as a share of the normal one
    std::vector<CatalogAxis> axes;
    std::vector<CatalogInstance> instances;
    std::string path;
    uint32_t index = 0;
    std::optional<std::string> postscript_name;
    bool color = false;
};

struct FontCatalog {
    std::vector<FontCatalogEntry> entries;  // by family, then by how they look
    std::unordered_map<std::string, size_t> by_id;
};
using FontCatalogPtr = std::shared_ptr<const FontCatalog>;

// Made at the first call, and anew when fonts came or went.
FontCatalogPtr font_catalog(bool refresh = false);
// By ID, or the first face of the file with that path.
const FontCatalogEntry* find_catalog_font(const FontCatalog& catalog, const std::string& key);

// Each name once, by its upper-case form.
std::vector<std::string> font_families(const FontCatalog& catalog);

FontCatalog build_font_catalog(const std::vector<std::filesystem::path>& files);
// The fonts below a folder, as deep as people put them.
void find_font_files(const std::filesystem::path& folder, std::vector<std::filesystem::path>& files);
// Of one file; none of what can't be read.
std::vector<FontCatalogEntry> read_font_file_faces(const std::filesystem::path& path);

}  // namespace app
