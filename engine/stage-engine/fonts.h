// The fonts that a document brings with it: text is drawn with no others.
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
    // From the names in the document to registered families; "" leads to the first one.
    std::map<std::string, std::string, std::less<>> aliases;
    std::vector<std::string> families;  // registered ones, each once
};
using DocumentFontsPtr = std::shared_ptr<const DocumentFonts>;

Result<DocumentFontsPtr, EngineError> resolve_document_fonts(std::span<const DocFont> fonts,
                                                             const std::filesystem::path& folder);

// Sets every text that the text layers among these can show, and refuses characters that no font has. The
// first failure in their order is the answer.
Result<void, EngineError> prepare_text_layer(const DocumentFonts& fonts, std::span<const LayerPtr> layers);

}  // namespace stage
