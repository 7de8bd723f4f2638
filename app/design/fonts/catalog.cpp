/*
 * Collects the fonts of the system and of the user's folders into one sorted catalog that the
 * whole program shares. File paths come from fontconfig and from a search of the font folders, and
 * lose their duplicates. Then the faces of the files are read in parallel, sorted by family and
 * style, and indexed by ID. font_catalog() keeps the result behind a mutex until a refresh
 * replaces it, while the lookup functions work on whichever catalog they are given.
 */
#include "design/fonts/catalog.h"

#include <fontconfig/fontconfig.h>

#include <algorithm>
#include <cstdlib>
#include <mutex>
#include <set>

#include "base/parallel.h"
#include "base/text/ascii.h"
#include "base/text/unicode.h"

namespace app {

using namespace stage;
namespace fs = std::filesystem;

namespace {

constexpr int max_depth = 4;  // levels of folders that are searched

bool is_font_file(const fs::path& path) {
    constexpr std::string_view known[] = {".ttf", ".otf", ".ttc", ".otc"};
    return std::ranges::find(known, ascii_lower(path.extension().native())) != std::end(known);
}

// Uses a new configuration, because the default one misses fonts installed since the program started.
void add_system_fonts(std::vector<fs::path>& files) {
    FcConfig* config = FcInitLoadConfigAndFonts();
    const FcFontSet* fonts = config ? FcConfigGetFonts(config, FcSetSystem) : nullptr;
    for (int i = 0; fonts && i < fonts->nfont; ++i) {
        FcChar8* path = nullptr;
        if (FcPatternGetString(fonts->fonts[i], FC_FILE, 0, &path) != FcResultMatch) continue;
        // The string belongs to fontconfig's pattern. The path copies it, so it outlives the
        // configuration destroyed below.
        fs::path file = reinterpret_cast<const char*>(path);
        if (is_font_file(file)) files.push_back(std::move(file));
    }
    if (config) FcConfigDestroy(config);
}

std::string variable(const char* name, const std::string& otherwise) {
    // A variable that is set but empty counts as unset, so the default applies to it as well.
    const char* value = std::getenv(name);
    return value && *value ? value : otherwise;
}

std::vector<fs::path> font_folders() {
    std::vector<fs::path> folders;
    const std::string home = variable("HOME", "");
    const std::string own = variable("XDG_DATA_HOME", home + "/.local/share");
    const std::string shared = variable("XDG_DATA_DIRS", "/usr/local/share:/usr/share");
    for (size_t at = 0; at < shared.size();) {
        // Without another colon, find() returns npos, which min() turns into the length. For
        // "/usr/local/share:/usr/share" the pieces start at 0 and 17, and the next start, 28, is
        // past the length of 27 and ends the loop.
        const size_t end = std::min(shared.find(':', at), shared.size());
        folders.push_back(fs::path(shared.substr(at, end - at)) / "fonts");
        at = end + 1;
    }
    folders.push_back(fs::path(own) / "fonts");
    folders.push_back(fs::path(home) / ".fonts");
    return folders;
}

std::vector<fs::path> all_font_files() {
    std::vector<fs::path> files;
    add_system_fonts(files);
    for (const fs::path& folder : font_folders()) find_font_files(folder, files);
    std::set<std::string> seen;
    // fontconfig often lists files that the folder search finds again. The first mention stays.
    // Paths are compared as text, so one file reached by two different paths is kept twice.
    std::erase_if(files, [&](const fs::path& file) { return !seen.insert(to_utf8(file.native())).second; });
    return files;
}

// Sorts by family as people look for them, then from light to bold.
auto order_of(const FontCatalogEntry& font, const std::string& lower_family) {
    // The tuple holds references, so both arguments must outlive the comparison. Path and index
    // come last to give faces with equal names a fixed order.
    return std::tie(lower_family, font.family, font.italic, font.weight, font.stretch, font.style, font.path,
                    font.index);
}

}  // namespace

void find_font_files(const fs::path& folder, std::vector<fs::path>& files) {
    std::error_code error;
    fs::recursive_directory_iterator entry(folder, fs::directory_options::skip_permission_denied, error);
    // A missing folder sets the error at once and adds nothing. A later error ends the search but
    // keeps the files found so far.
    for (; !error && entry != fs::end(entry); entry.increment(error)) {
        std::error_code unknown;
        // The status of the link itself is used, so a linked folder isn't a directory here, and
        // the iterator doesn't follow it either. A linked font file still counts by its extension.
        const fs::file_status status = entry->symlink_status(unknown);
        if (fs::is_directory(status)) {
            // Entries directly in the folder have depth 0. A folder at depth 4 is listed but not
            // entered, so fonts are found with up to four folders in between.
            if (entry.depth() >= max_depth) entry.disable_recursion_pending();
        } else if (is_font_file(entry->path())) {
            files.push_back(entry->path());
        }
    }
}

FontCatalog build_font_catalog(const std::vector<fs::path>& files) {
    auto faces = parallel_map<std::vector<FontCatalogEntry>>(
        files.size(), [&](size_t i) { return read_font_file_faces(files[i]); });

    std::vector<std::pair<std::string, FontCatalogEntry>> sorted;
    for (auto& file : faces) {
        for (FontCatalogEntry& font : file) {
            if (font.family.starts_with('.') || is_all_white_space(font.family)) continue;
            sorted.emplace_back(lower_case(font.family), std::move(font));
        }
    }
    std::ranges::stable_sort(sorted, [](const auto& a, const auto& b) {
        return order_of(a.second, a.first) < order_of(b.second, b.first);
    });

    FontCatalog catalog;
    for (auto& [family, font] : sorted) {
        // The current size is the position the font is about to get, which keeps the index in step
        // with the list. A font whose ID is already known is dropped and leaves no gap.
        if (catalog.by_id.try_emplace(font.id, catalog.entries.size()).second) {
            catalog.entries.push_back(std::move(font));
        }
    }
    return catalog;
}

FontCatalogPtr font_catalog(bool refresh) {
    static std::mutex lock;
    static FontCatalogPtr stored;
    std::lock_guard guard(lock);
    // Building happens under the lock, so callers that arrive meanwhile wait for the result
    // instead of building their own. Those who hold the previous catalog keep it alive through
    // their pointer.
    if (!stored || refresh) stored = std::make_shared<FontCatalog>(build_font_catalog(all_font_files()));
    return stored;
}

std::vector<std::string> font_families(const FontCatalog& catalog) {
    std::vector<std::pair<std::string, std::string>> families;  // upper-case form and name
    for (const FontCatalogEntry& font : catalog.entries) {
        // The catalog is sorted by family, so comparing with the last name is enough to convert
        // each name only once.
        if (families.empty() || families.back().second != font.family) {
            families.emplace_back(upper_case(font.family), font.family);
        }
    }
    // Upper-case order differs from the catalog's lower-case order for characters between the two
    // alphabets: "a_b" comes before "aab" in lower case, but after it in upper case. Names that
    // differ only in case both stay.
    std::ranges::stable_sort(families, {}, &std::pair<std::string, std::string>::first);
    std::vector<std::string> names;
    for (auto& [upper, family] : families) names.push_back(std::move(family));
    const auto repeated = std::ranges::unique(names);
    names.erase(repeated.begin(), repeated.end());
    return names;
}

const FontCatalogEntry* find_catalog_font(const FontCatalog& catalog, const std::string& key) {
    if (const auto at = catalog.by_id.find(key); at != catalog.by_id.end())
        return &catalog.entries[at->second];
    // The first match is the first in sorted order, so for a collection it needn't be the face
    // with index 0. The returned pointer is valid only as long as the catalog.
    const auto at = std::ranges::find(catalog.entries, key, &FontCatalogEntry::path);
    return at == catalog.entries.end() ? nullptr : &*at;
}

}  // namespace app
