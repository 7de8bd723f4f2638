#include "stage_mcp/film_fonts.h"

#include <mutex>

#include "stage-engine/project_files.h"
#include "stage-text/layout/layout.h"

namespace app {

using namespace stage;
namespace fs = std::filesystem;

Result<DocumentFontsPtr, EngineError> film_fonts(const std::vector<DocFont>& fonts, const fs::path& folder) {
    struct Known {
        fs::path folder;
        std::vector<DocFont> fonts;
        std::vector<FileIdentity> files;
        DocumentFontsPtr registered;
    };
    static std::mutex lock;
    static Known known;

    std::vector<FileIdentity> files;
    for (const DocFont& font : fonts) {
        if (auto file = resolve_project_file(folder, font.path)) files.push_back(*std::move(file));
    }
    {
        std::lock_guard guard(lock);
        if (known.registered && known.folder == folder && known.fonts == fonts && known.files == files)
            return known.registered;
    }
    DocumentFontsPtr registered = TRY(resolve_document_fonts(fonts, folder));
    std::lock_guard guard(lock);
    known = {folder, fonts, std::move(files), registered};
    return registered;
}

std::string missing_letters(const DocumentFonts& fonts, std::string_view text) {
    TextLayoutRequest request;
    request.families = {fonts.families.empty() ? std::string() : fonts.families.front()};
    const auto layout = layout_text_uniform(*fonts.registry, text, request);
    return layout ? missing_characters(text, *layout) : std::string();
}

}  // namespace app
