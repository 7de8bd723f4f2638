// The fonts that come with a document. Text never uses any others.
#pragma once

#include <filesystem>
#include <map>
#include <memory>
#include <span>

#include "stage-doc/records/records.h"
#include "stage-engine/error.h"

namespace stage {

class FontRegistry;  // stage-text/fonts.h

struct DocumentFonts {
    std::shared_ptr<const FontRegistry> registry;
    // Maps names in the document to registered families. "" refers to the first one.
    std::map<std::string, std::string, std::less<>> aliases;
    std::vector<std::string> families;  // registered families, each listed once
};
using DocumentFontsPtr = std::shared_ptr<const DocumentFonts>;

Result<DocumentFontsPtr, EngineError> resolve_document_fonts(std::span<const DocFont> fonts,
                                                             const std::filesystem::path& folder);

// Sets every text that these layers can show, and fails if a character is missing from all fonts. Returns the
// first error in the layers' order.
Result<void, EngineError> prepare_text_layer(const DocumentFonts& fonts, std::span<const LayerPtr> layers);

}  // namespace stage
