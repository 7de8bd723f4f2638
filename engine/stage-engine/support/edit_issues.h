// Tells whether an edit leaves a document that can still be drawn.
#pragma once

#include <functional>

#include "stage-engine/fonts.h"
#include "stage-engine/support/support.h"

namespace stage {

// The fonts of a document, which are only needed if the edit concerns texts.
using FindFonts = std::function<Result<DocumentFontsPtr, EngineError>(const Project&)>;

// The problems that only the later version has. The time depends on how much has changed, except for edits
// that may affect layers other than their own. Files aren't looked at.
Issues find_edit_issues(const DocVersion& before, const DocVersion& after, const FindFonts& find_fonts);

}  // namespace stage
